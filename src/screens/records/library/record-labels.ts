import { useI18nMessageGlobal } from '../../foundation/locales'
import { AUTO_LANG, useLangConfigStore } from '../../translate'
import { sensitiveMinorityLang, type TranslationRecord } from './record-model'

/** Documents carry short codes. */
const docLangCodeMap: Partial<Record<string, string>> = {
  ar: 'ar-IL',
  de: 'de-DE',
  en: 'en-US',
  es: 'es-ES',
  fr: 'fr-FR',
  ja: 'ja-JP',
  ko: 'ko-KR',
  zh: 'cmn-Hans-CN',
  ru: 'ru-RU',
  vi: 'vi-VN',
  lo: 'lo-LA',
}

const MANDARIN = 'cmn-Hans-CN'

type Languages = Pick<TranslationRecord, 'scene' | 'srcLang' | 'targetLang' | 'recogLangs'>

/** What the interface calls a language of the catalogue. */
export const languageName = (code?: string) =>
  useLangConfigStore().nameOf(code) || useI18nMessageGlobal().globalLocaleMsg('dataCenter.unknown')

function nameOf(code: string | undefined, otherSide: string) {
  if (code === MANDARIN && sensitiveMinorityLang.includes(otherSide)) {
    return useI18nMessageGlobal().globalLocaleMsg('common.mandarin')
  }
  return languageName(code)
}

const fullCode = (scene: string, code: string) => (scene === 'doc' ? docLangCodeMap[code] : code)

/** What a record's source language is called, and whether it had to be detected. */
export function displaySrcLang({ scene, srcLang, targetLang, recogLangs }: Languages) {
  const detected = srcLang === AUTO_LANG ? recogLangs?.[0] : undefined
  if (!detected) return nameOf(fullCode(scene, srcLang), targetLang)
  const lang = nameOf(detected, targetLang)
  return useI18nMessageGlobal().globalLocaleMsg('dataCenter.detected', { lang })
}

export const displayTargetLang = ({ scene, srcLang, targetLang }: Languages) =>
  nameOf(fullCode(scene, targetLang), srcLang)

/** The day of a moment, as the interface language writes it; empty when there is no such moment. */
export function formatDay(time: number | string | undefined, pattern: 'YMD' | 'YMDHm') {
  const date = new Date(Number(time))
  if (!(Number(time) > 0) || Number.isNaN(date.getTime())) return ''
  const parts: Record<string, string> = {
    YYYY: `${date.getFullYear()}`,
    MM: `${date.getMonth() + 1}`.padStart(2, '0'),
    DD: `${date.getDate()}`.padStart(2, '0'),
  }
  const { globalLocaleMsg } = useI18nMessageGlobal()
  return globalLocaleMsg(`dataCenter.${pattern}`).replace(/YYYY|MM|DD/g, part => parts[part] ?? '')
}

/** Names an interpretation, which need not have a title, and the files made from it. */
export function simulTitleOf({
  title,
  createTime,
}: Pick<TranslationRecord, 'title' | 'createTime'>) {
  if (title) return title
  const name = useI18nMessageGlobal().globalLocaleMsg('dataCenter.simulRecord')
  return [formatDay(createTime, 'YMD'), name].filter(Boolean).join(' ')
}
