import type { Endpoints } from '../endpoints'
import { page } from './page'

const titles: Record<string, [chinese: string, english: string]> = {
  '': ['网站首页', 'Website'],
  agreement: ['用户协议', 'User agreement'],
  privacy: ['隐私政策', 'Privacy policy'],
  'legal-notice': ['法律声明', 'Legal notice'],
  'account-agreement': ['账号使用协议', 'Account use agreement'],
  'account-privacy': ['账号隐私政策', 'Account privacy policy'],
  download: ['下载中心', 'Download center'],
  mobile: ['移动端下载', 'Mobile application'],
  headset: ['耳机产品页', 'Headset'],
  'user-center': ['用户中心', 'User centre'],
  'help-center': ['帮助中心', 'Help centre'],
  'enterprise-management': ['企业管理', 'Enterprise management'],
  'reset-password': ['重置密码', 'Reset password'],
  register: ['注册', 'Register'],
  'human-translation': ['人工翻译', 'Human translation'],
  'live-interpretation': ['同声传译', 'Live interpretation'],
  subtitles: ['音视频翻译', 'Subtitles'],
}

const note = `<p>这是本地开发服务的占位页面，正式内容由线上网站提供。</p>
  <p lang="en">This page only marks the place of the real one; the local service has no texts for it.</p>`

/** The pages that the application opens in the system's browser. */
export function web({ http }: Endpoints) {
  http('/web/*', ({ path }) => {
    const title = titles[path.slice('/web/'.length)]
    return title ? page(200, ...title, note) : page(404, '页面不存在', 'There is no such page')
  })
  http('/web', () => page(200, ...(titles[''] as [string, string]), note))
  http('/favicon.ico', () => ({ status: 204 }))
  return {}
}
