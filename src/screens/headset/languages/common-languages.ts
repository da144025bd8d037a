import { store } from '../../foundation/storage'

const COMMON_LANG_STORAGE_KEY = 'ai_simul_common_lang'
const COMMON_LANG_LIMIT = 5
const DEFAULTS = ['en-US', 'cmn-Hans-CN']

/** Codes of the languages that were chosen lately, the newest first. */
export function readCommonLanguages(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(COMMON_LANG_STORAGE_KEY) ?? '[]')
    const codes = Array.isArray(stored) ? stored.filter(code => typeof code === 'string') : []
    return codes.length > 0 ? codes : DEFAULTS
  } catch {
    return DEFAULTS
  }
}

export function withCommonLanguage(codes: readonly string[], chosen: string) {
  const next = [chosen, ...codes.filter(code => code !== chosen)].slice(0, COMMON_LANG_LIMIT)
  store(COMMON_LANG_STORAGE_KEY, JSON.stringify(next))
  return next
}
