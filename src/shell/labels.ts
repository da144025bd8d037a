import enUS from '@/assets/locales/en-us/common'
import textEnUS from '@/assets/locales/en-us/textTranslate'
import zhCN from '@/assets/locales/zh-cn/common'
import textZhCN from '@/assets/locales/zh-cn/textTranslate'
import type { AppLanguage } from './bridge/contract'

/** The texts that the shell itself shows. */
export const labels = {
  'zh-cn': {
    ...zhCN.message.quickAccess,
    quitApp: '退出Morvale翻译',
    appName: 'Morvale翻译',
    copyFailed: zhCN.message.common.copyFailed,
    saveFailed: textZhCN.message.textTranslate.saveFailed,
  },
  'en-us': {
    ...enUS.message.quickAccess,
    quitApp: 'Quit Morvale Translate',
    appName: 'Morvale Translate',
    copyFailed: enUS.message.common.copyFailed,
    saveFailed: textEnUS.message.textTranslate.saveFailed,
  },
} satisfies Record<AppLanguage, object>
