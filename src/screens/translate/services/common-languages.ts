import { store, storedTexts } from '../../foundation/storage'
import { AUTO_LANG } from './lang-config-store'

const STORAGE_KEY = 'text_translate_common_lang'
const MAX_COUNT = 5

/** The languages that were chosen lately, the newest first. */
export const readCommonLanguages = () => storedTexts(STORAGE_KEY)

/** A language that is there already keeps its place. */
export function addCommonLanguage(code: string) {
  const codes = readCommonLanguages()
  if (code === AUTO_LANG || codes.includes(code)) return codes
  const added = [code, ...codes].slice(0, MAX_COUNT)
  store(STORAGE_KEY, JSON.stringify(added))
  return added
}
