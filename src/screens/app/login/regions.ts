import { computed } from 'vue'
import { useI18nMessage } from '../../foundation/locales'

export interface RegionCode {
  /** Calling code without "+". */
  code: string
  region: string
  /** Digits of every number there. */
  length: number
}

export function useRegionCodes() {
  const { localeMsg } = useI18nMessage()
  return computed<RegionCode[]>(() => [
    { code: '86', region: localeMsg('auth.reigonChinaMainland'), length: 11 },
    { code: '852', region: localeMsg('auth.reigonHongKong'), length: 8 },
    { code: '853', region: localeMsg('auth.reigonMacau'), length: 8 },
  ])
}

/** A phone is written as calling code and number with a hyphen between them: "86-13800000001". */
export function splitPhone(phone: string) {
  const [code, number = ''] = phone.split('-')
  return { code: code || '86', number }
}
