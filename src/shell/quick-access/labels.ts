import enUS from '@/assets/locales/en-us/common'
import zhCN from '@/assets/locales/zh-cn/common'
import type { AppLanguage } from '../bridge/contract'

/** The texts that the shell itself shows. */
export const labels = {
  'zh-cn': { ...zhCN.message.quickAccess, quitApp: '退出Morvale翻译', appName: 'Morvale翻译' },
  'en-us': {
    ...enUS.message.quickAccess,
    quitApp: 'Quit Morvale Translate',
    appName: 'Morvale Translate',
  },
} satisfies Record<AppLanguage, object>
