/** The language of the interface, the same in every window and kept for the next start. */
import { isLanguage } from '@/common/app-language'
import type { AppLanguage } from './bridge/contract'
import { serve } from './bridge/serve'
import { JsonFile } from './json-file'
import { quickAccess } from './quick-access'
import { broadcast } from './windows'

const file = new JsonFile<{ language: AppLanguage | null }>(
  'language-config.json',
  ({ language }) => ({ language: isLanguage(language) ? language : null }),
)

let current: AppLanguage | null = null

export function serveLanguage() {
  serve('lang', {
    async updateLang(language, sender) {
      if (!isLanguage(language)) return false
      current = language
      quickAccess?.setLanguage(language)
      broadcast('lang.onLangChanged', language, sender)
      try {
        await file.write({ language })
        return true
      } catch (error) {
        console.error('Failed to save language config:', error)
        return false
      }
    },

    getCurrentLang: currentLanguage,
  })
}

/** Nothing until the user, or the first page, has chosen one. */
export function currentLanguage() {
  if (current) return current
  current = file.read().language
  if (current) quickAccess?.setLanguage(current)
  return current
}
