import { isLanguage, toAppLanguage } from '@/common/app-language'
import type { AppLanguage } from '@/shell/bridge/contract'
import { desktopBridge } from '../bridge'
import { i18n } from './i18n'

const { locale } = i18n.global

export const getLang = () => locale.value

/**
 * Changes the language here and, through the shell, in every other window and at the next start.
 * Answers false when it won't be kept until then.
 */
export function setLang(language: AppLanguage) {
  locale.value = language
  return report(language, 'Failed to notify main process about language change')
}

/** Chooses the language before anything is shown, and follows the other windows from then on. */
export async function initI18nLocale() {
  desktopBridge?.lang.onLangChanged(language => {
    if (isLanguage(language)) locale.value = language
  })
  // Asked for at once: the first start needs it, and would wait for two answers in turn.
  const systems = getBrowserLang()
  const known = await rememberedLanguage()
  locale.value = known ?? (await systems)
  if (known) return
  void report(locale.value, 'Failed to cache system language to main process')
}

export async function getBrowserLang(): Promise<AppLanguage> {
  try {
    if (desktopBridge) return toAppLanguage((await desktopBridge.app.getSystemLocale()) ?? '')
  } catch (error) {
    console.error('Failed to get system locale, fallback to navigator.language', error)
  }
  return toAppLanguage(navigator.language || 'zh-CN')
}

async function rememberedLanguage() {
  try {
    const language = await desktopBridge?.lang.getCurrentLang()
    return isLanguage(language) ? language : undefined
  } catch (error) {
    console.error(
      'Failed to get current language from main process, fallback to system language',
      error,
    )
  }
}

async function report(language: AppLanguage, failure: string) {
  try {
    return await desktopBridge?.lang.updateLang(language)
  } catch (error) {
    console.error(failure, error)
    return false
  }
}
