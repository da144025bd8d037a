import { scriptOf } from './chinese'
import { languageOf } from './languages'
import { isListedWord } from './listed-words'
import { wordRanks } from './packages'

/** Scripts that tell the language, the most telling first. */
const scripts: [RegExp, string][] = [
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/gu, 'ja-JP'],
  [/\p{Script=Hangul}/gu, 'ko-KR'],
  [/\p{Script=Thai}/gu, 'th-TH'],
  [/\p{Script=Greek}/gu, 'el-GR'],
  [/\p{Script=Hebrew}/gu, 'he-IL'],
  [/\p{Script=Devanagari}/gu, 'hi-IN'],
  [/\p{Script=Bengali}/gu, 'bn-BD'],
  [/\p{Script=Tamil}/gu, 'ta-IN'],
  [/\p{Script=Myanmar}/gu, 'my-MM'],
  [/\p{Script=Khmer}/gu, 'km-KH'],
  [/\p{Script=Lao}/gu, 'lo-LA'],
  [/\p{Script=Tibetan}/gu, 'tibetan-CN'],
  [/\p{Script=Arabic}/gu, 'ar-EG'],
  [/\p{Script=Cyrillic}/gu, 'ru-RU'],
  [/\p{Script=Han}/gu, 'cmn-Hans-CN'],
  [/\p{Script=Latin}/gu, 'en-US'],
]

/** Languages that share a script, with the names of their word lists. */
const neighbours: Record<string, Record<string, string>> = {
  'en-US': {
    'en-US': 'english',
    'fr-FR': 'french',
    'de-DE': 'german',
    'es-ES': 'spanish',
    'it-IT': 'italian',
    'pt-PT': 'portuguese',
    'nl-NL': 'dutch',
    'vi-VN': 'vietnamese',
    'id-ID': 'indonesian',
    'tr-TR': 'turkish',
    'pl-PL': 'polish',
    'cs-CZ': 'czech',
    'sv-SE': 'swedish',
    'da-DK': 'danish',
    'fi-FI': 'finnish',
    'hu-HU': 'hungarian',
    'ro-RO': 'romanian',
  },
  'ru-RU': { 'ru-RU': 'russian', 'uk-UA': 'ukrainian', 'bg-BG': 'bulgarian', 'kk-KZ': 'kazakh' },
  'ar-EG': { 'ar-EG': 'arabic', 'fa-IR': 'farsi' },
}

/** The code of the language in which most of a text is written; nothing for a text without letters. */
export async function detectLanguage(text: string): Promise<string | undefined> {
  const letters = (script: RegExp) => text.match(script)?.length ?? 0
  // A Japanese text is mostly kanji, and a few foreign letters don't make a text foreign.
  const weighed = scripts.map(([script, code]) => ({
    code,
    weight: letters(script) * (code === 'ja-JP' ? 4 : code === 'en-US' ? 0.3 : 1),
  }))
  const { code, weight } = weighed.reduce((one, other) => (other.weight > one.weight ? other : one))
  if (weight === 0) return undefined
  if (code === 'cmn-Hans-CN' && (await scriptOf(text)) === 'traditional') return 'cmn-Hant-TW'
  const sharing = neighbours[code]
  return sharing ? byWords(text, sharing, code) : code
}

/** The language whose commonest words the text uses most. */
async function byWords(text: string, languages: Record<string, string>, usual: string) {
  const words = text.toLowerCase().match(/[\p{L}\p{M}']+/gu) ?? []
  const scores = await Promise.all(
    Object.entries(languages).map(async ([code, list]) => {
      const ranks = await wordRanks(list)
      const weigh = (word: string) =>
        (ranks.has(word) ? 1 / Math.log(ranks.get(word)! + 5) : 0) +
        (isListedWord(word, languageOf(code)) ? 0.2 : 0)
      const score = words.reduce((sum, word) => sum + weigh(word), code === usual ? 0.01 : 0)
      return { code, score }
    }),
  )
  return scores.reduce((one, other) => (other.score > one.score ? other : one)).code
}
