import { createApp } from 'vue'
import '../theme/index.css'
import Gallery from './Gallery.vue'

createApp(Gallery).mount('#app')
