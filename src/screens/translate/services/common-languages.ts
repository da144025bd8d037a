import { store } from '../../foundation/storage'
import { AUTO_LANG } from './lang-config-store'

const STORAGE_KEY = 'text_translate_common_lang'
const MAX_COUNT = 5

/** The languages that were chosen lately, the newest first. */
export function readCommonLanguages(): string[] {
  try {
    const codes: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]')
    return Array.isArray(codes) ? codes.filter(code => typeof code === 'string') : []
  } catch {
    return []
  }
}

/** A language that is there already keeps its place. */
export function addCommonLanguage(code: string) {
  const codes = readCommonLanguages()
  if (code === AUTO_LANG || codes.includes(code)) return codes
  const added = [code, ...codes].slice(0, MAX_COUNT)
  store(STORAGE_KEY, JSON.stringify(added))
  return added
}
