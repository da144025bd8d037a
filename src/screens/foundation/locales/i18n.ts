import { createI18n } from 'vue-i18n'
import { enUS, zhCN } from '@/assets/locales'
import type { AppLanguage } from '@/shell/bridge/contract'

/** The texts and the current language of this window. */
export const i18n = createI18n({
  legacy: false,
  locale: 'zh-cn' as AppLanguage,
  fallbackLocale: 'zh-cn',
  missingWarn: false,
  fallbackWarn: false,
  messages: { 'zh-cn': zhCN, 'en-us': enUS },
})
