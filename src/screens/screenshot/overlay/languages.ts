/*
 * Holds the languages offered for a screenshot and the rules for changing a source and target
 * pair. The list is ordered and labelled on demand from the current locale, so nothing here has to
 * be refreshed when that changes. Choosing either side falls back on the swap when the code is
 * already on the other side, which keeps a choice from making both sides the same. The functions
 * return new pairs and leave saving to the caller.
 */
import { getLang, useI18nMessageGlobal } from '../../foundation/locales'

export interface LanguageOption {
  code: string
  label: string
}

export interface Pair {
  sourceLang: string
  targetLang: string
}

export const AUTO_LANG_CODE = 'lang-Auto'
export const CHINESE_CODE = 'cmn-Hans-CN'
const ENGLISH_CODE = 'en-US'

/**
 * The sort number is compared only within its own locale; the smaller one comes first.
 */
type Name = [label: string, sort: number]

/**
 * The names are keyed by locale, so the value of getLang() picks the right one directly.
 */
const language = (code: string, zh: Name, en: Name) => ({ code, 'zh-cn': zh, 'en-us': en })

/** What the service reads in pictures, apart from the catalogue of the text translation. */
const langList = [
  language('ar-IL', ['阿拉伯语', 1020], ['Arabic', 1040]),
  language('ru-RU', ['俄语', 5010], ['Russian', 20030]),
  language('bg-BG', ['保加利亚语', 2060], ['Bulgarian', 2110]),
  language('pl-PL', ['波兰语', 2100], ['Polish', 18040]),
  language('fr-FR', ['法语', 6010], ['French', 8040]),
  language('da-DK', ['丹麦语', 4010], ['Danish', 4010]),
  language('ko-KR', ['韩语', 8040], ['Korean', 13090]),
  language('de-DE', ['德语', 4020], ['German', 9030]),
  language('ja-JP', ['日语', 16010], ['Japanese', 12010]),
  language('es-ES', ['西班牙语', 20010], ['Spanish', 21150]),
  language('fil-PH', ['菲律宾语', 6030], ['Filipino', 8020]),
  language('en-US', ['英语', 21070], ['English', 6010]),
  language('fi-FI', ['芬兰语', 6040], ['Finnish', 8030]),
  language('cmn-Hans-CN', ['中文', 22010], ['Chinese', 3040]),
  language('nl-NL', ['荷兰语', 8060], ['Dutch', 4020]),
  language('cs-CZ', ['捷克语', 9040], ['Czech', 3080]),
  language('bn-BD', ['孟加拉语', 12100], ['Bengali', 2060]),
  language('nb-NO', ['挪威语', 13050], ['Norwegian', 16020]),
  language('pt-PT', ['葡萄牙语', 14030], ['Portuguese', 18050]),
  language('sv-SE', ['瑞典语', 16020], ['Swedish', 21390]),
  language('ro-RO', ['罗马尼亚语', 11100], ['Romanian', 20010]),
  language('sr-RS', ['塞尔维亚语（西里尔）', 17030], ['Serbian (Cyrillic)', 21050]),
  language('sk-SK', ['斯洛伐克语', 17110], ['Slovak', 21120]),
  language('th-TH', ['泰语', 18050], ['Thai', 22060]),
  language('tr-TR', ['土耳其语', 18080], ['Turkish', 22120]),
  language('hu-HU', ['匈牙利语', 20270], ['Hungarian', 10060]),
  language('el-GR', ['希腊语', 20240], ['Greek', 9040]),
  language('hi-IN', ['印地语', 21050], ['Hindi', 10050]),
  language('id-ID', ['印尼语', 21060], ['Indonesian', 11030]),
  language('it-IT', ['意大利语', 21030], ['Italian', 11050]),
  language('vi-VN', ['越南语', 21240], ['Vietnamese', 24010]),
]

/** In the interface's language and its order. */
export function languageOptions(): LanguageOption[] {
  const locale = getLang()
  // toSorted returns a copy, so the shared list keeps its own order whatever locale was asked for
  // before.
  return langList
    .toSorted((a, b) => a[locale][1] - b[locale][1])
    .map(entry => ({ code: entry.code, label: entry[locale][0] }))
}

/**
 * Built at each call, so that the label follows the current locale. It stands outside the list,
 * because automatic detection can be a source but has no place among the targets.
 */
export const automaticOption = (): LanguageOption => ({
  code: AUTO_LANG_CODE,
  label: useI18nMessageGlobal().globalLocaleMsg('screenshot.langAuto'),
})

/** A code from the settings file that the list lacks stays usable, and shows as itself. */
export function languageLabel(code: string) {
  // The automatic code isn't in the list and would otherwise be shown as the raw code.
  if (code === AUTO_LANG_CODE) return automaticOption().label
  return langList.find(entry => entry.code === code)?.[getLang()][0] ?? code
}

/** What was recognised automatically has no name to change places with, so Chinese or English stands in. */
export function swapLanguages({ sourceLang, targetLang }: Pair): Pair {
  // Automatic detection must not become a target, so only a named source takes the plain exchange.
  if (sourceLang !== AUTO_LANG_CODE) return { sourceLang: targetLang, targetLang: sourceLang }
  // From automatic and ja-JP this makes ja-JP and Chinese; from automatic and Chinese it makes
  // Chinese and English, since both sides would be Chinese otherwise.
  return {
    sourceLang: targetLang,
    targetLang: targetLang === CHINESE_CODE ? ENGLISH_CODE : CHINESE_CODE,
  }
}

/**
 * With fr-FR and de-DE, choosing de-DE as the source gives de-DE and fr-FR.
 */
export const chooseSource = (pair: Pair, code: string): Pair =>
  code === pair.targetLang ? swapLanguages(pair) : { ...pair, sourceLang: code }

export const chooseTarget = (pair: Pair, code: string): Pair =>
  code === pair.sourceLang ? swapLanguages(pair) : { ...pair, targetLang: code }
