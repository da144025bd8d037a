import type { AppLanguage } from '@/shell/bridge/contract'

export const isLanguage = (value: unknown): value is AppLanguage =>
  value === 'zh-cn' || value === 'en-us'

/** The language of the interface that fits a system locale such as "zh-Hans-CN". */
export const toAppLanguage = (systemLocale: string): AppLanguage =>
  systemLocale.toLowerCase().includes('zh') ? 'zh-cn' : 'en-us'
