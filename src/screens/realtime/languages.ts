/*
 * Holds the table of languages and the rules for pairing them. buildLangOptions narrows and sorts
 * the table for one side according to the language on the other, and useLanguagePair applies a
 * choice to the form it is given. Both keep to pairs in which one side is Mandarin.
 */
import { getLang } from '../foundation/locales'

interface Language {
  value: string
  labelZh: string
  labelEn: string
  /**
   * Position in the list under a Chinese interface; sortEn does the same for the English one. Only
   * the relative size matters.
   */
  sortZh: number
  sortEn: number
  isEthnic?: boolean
  r2l?: boolean
}

export interface LanguageOption {
  value: string
  label: string
}

/** One side of every pair is Mandarin. */
const CHINESE_CODE = 'cmn-Hans-CN'

/** How Mandarin is called beside another language of China. */
const CHINESE_LABEL_WITH_ETHNIC = { labelZh: '汉语', labelEn: 'Mandarin' }

const language = (
  value: string,
  [labelZh, sortZh]: [string, number],
  [labelEn, sortEn]: [string, number],
  traits: Pick<Language, 'isEthnic' | 'r2l'> = {},
): Language => ({ value, labelZh, labelEn, sortZh, sortEn, ...traits })

/**
 * The order of the entries has no effect on what is shown, since buildLangOptions sorts by the
 * numbers.
 */
const LANG_LIST = [
  language('ar-IL', ['阿拉伯语', 1020], ['Arabic', 1040], { r2l: true }),
  language('ru-RU', ['俄语', 5010], ['Russian', 20030]),
  language('fr-FR', ['法语', 6010], ['French', 8040]),
  language('ko-KR', ['韩语', 8040], ['Korean', 13090]),
  language('de-DE', ['德语', 4020], ['German', 9030]),
  language('ja-JP', ['日语', 16010], ['Japanese', 12010]),
  language('es-ES', ['西班牙语', 20010], ['Spanish', 21140]),
  language('en-US', ['英语', 21070], ['English', 6010]),
  language(CHINESE_CODE, ['中文', 22010], ['Chinese', 3040]),
  language('pt-PT', ['葡萄牙语', 14030], ['Portuguese', 18050]),
  language('th-TH', ['泰语', 18050], ['Thai', 22060]),
  language('it-IT', ['意大利语', 21030], ['Italian', 11050]),
  language('vi-VN', ['越南语', 21240], ['Vietnamese', 24010]),
  language('yue-Hans-CN', ['中文（粤语）', 22030], ['Cantonese', 5010]),
  language('tibetan-CN', ['藏语', 24010], ['Tibetan', 7010], { isEthnic: true }),
  language('uyghur-CN', ['维吾尔语', 24020], ['Uyghur', 7020], { isEthnic: true, r2l: true }),
]

/**
 * An unknown code finds nothing, and so counts as neither ethnic nor right-to-left.
 */
const find = (code: string) => LANG_LIST.find(({ value }) => value === code)

const isEthnicCode = (code: string) => find(code)?.isEthnic === true

export const isRtlLang = (code: string) => find(code)?.r2l === true

export interface Pair {
  sourceLang: string
  targetLang: string
}

export const hasChinese = ({ sourceLang, targetLang }: Pair) =>
  sourceLang === CHINESE_CODE || targetLang === CHINESE_CODE

/** What one side may be, given the language of the other side; follows the interface's language. */
export function buildLangOptions(other: string): LanguageOption[] {
  const [label, sort] =
    getLang() === 'zh-cn' ? (['labelZh', 'sortZh'] as const) : (['labelEn', 'sortEn'] as const)
  // Beside Mandarin everything is offered. Beside en-US only Mandarin and en-US are, and picking
  // en-US swaps the sides.
  const isOffered = ({ value }: Language) =>
    other === CHINESE_CODE || value === CHINESE_CODE || value === other
  // filter returns a new array, so the in-place sort leaves LANG_LIST as it is.
  return LANG_LIST.filter(isOffered)
    .sort((a, b) => a[sort] - b[sort])
    .map(entry => {
      const isBesideEthnic = entry.value === CHINESE_CODE && isEthnicCode(other)
      return {
        value: entry.value,
        label: (isBesideEthnic ? CHINESE_LABEL_WITH_ETHNIC : entry)[label],
      }
    })
}

const swapped = ({ sourceLang, targetLang }: Pair): Pair => ({
  sourceLang: targetLang,
  targetLang: sourceLang,
})

/** The pair after one side was chosen: Mandarin stays on one side, and the sides stay different. */
function choose(pair: Pair, side: keyof Pair, code: string): Pair {
  const otherSide = side === 'sourceLang' ? 'targetLang' : 'sourceLang'
  // This comes first, as setting the side alone would leave the same language on both.
  if (code === pair[otherSide]) return swapped(pair)
  const chosen = { ...pair, [side]: code }
  // From en-US and cmn-Hans-CN, choosing yue-Hans-CN as target drops Mandarin, so the source
  // becomes cmn-Hans-CN.
  return hasChinese(chosen) ? chosen : { ...chosen, [otherSide]: CHINESE_CODE }
}

/** The choices that the store offers for the pair of its form. */
export function useLanguagePair(form: Pair) {
  // The new pair is worked out in full before it is assigned, so a swap never reads a half-changed
  // form. The form object itself is kept, and its holders see the change.
  return {
    setSourceLang: (code: string) => Object.assign(form, choose(form, 'sourceLang', code)),
    setTargetLang: (code: string) => Object.assign(form, choose(form, 'targetLang', code)),
    swapLang: () => Object.assign(form, swapped(form)),
  }
}
