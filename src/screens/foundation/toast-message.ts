import 'element-plus/es/components/message/style/css'
import './toast-message.css'

export { ElMessage } from 'element-plus'
