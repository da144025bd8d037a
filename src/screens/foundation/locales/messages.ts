import { computed } from 'vue'
import type { AppLanguage } from '@/shell/bridge/contract'
import { toast } from '../toast'
import { i18n } from './i18n'
import { getLang, setLang } from './language'

const { t, locale } = i18n.global

export type MessageParams = Record<string, unknown>

/** The text of a catalog key, such as "common.copySuccess", with its placeholders filled. */
const localeMsg = (key: string, params: MessageParams = {}) => t(`message.${key}`, params)

/** For components. */
export const useI18nMessage = () => ({ localeMsg })

/** For code outside components: stores, the request layer, utilities. */
export const useI18nMessageGlobal = () => ({ globalLocaleMsg: localeMsg, i18Local: locale })

const languages: readonly { label: string; value: AppLanguage }[] = [
  { label: '中文', value: 'zh-cn' },
  { label: 'English', value: 'en-us' },
]

async function changeLang(language: AppLanguage) {
  if ((await setLang(language)) === false) toast.error(localeMsg('textTranslate.saveFailed'))
}

export function useLang() {
  const isZh = computed(() => locale.value === 'zh-cn')
  const toggleLang = () => changeLang(getLang() === 'zh-cn' ? 'en-us' : 'zh-cn')
  return { t, currentLang: locale, isZh, languages, changeLang, toggleLang }
}
