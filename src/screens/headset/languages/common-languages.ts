/*
 * Keeps a short list of recently chosen language codes in storage, with two defaults while nothing
 * is stored.
 */
import { store, storedTexts } from '../../foundation/storage'
import { CHINESE_LANG, ENGLISH_LANG } from './groups'

const COMMON_LANG_STORAGE_KEY = 'ai_simul_common_lang'
const COMMON_LANG_LIMIT = 5
const DEFAULTS = [ENGLISH_LANG, CHINESE_LANG]

/** Codes of the languages that were chosen lately, the newest first. */
export function readCommonLanguages() {
  const codes = storedTexts(COMMON_LANG_STORAGE_KEY)
  return codes.length > 0 ? codes : DEFAULTS
}

export function withCommonLanguage(codes: readonly string[], chosen: string) {
  // Choosing `c` from `a b c d e` gives `c a b d e`; choosing a new `f` gives `f a b c d`, and `e`
  // drops out.
  const next = [chosen, ...codes.filter(code => code !== chosen)].slice(0, COMMON_LANG_LIMIT)
  store(COMMON_LANG_STORAGE_KEY, JSON.stringify(next))
  return next
}
