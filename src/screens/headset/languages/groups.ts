import type { AppLanguage } from '@/shell/bridge/contract'
import type { AiSimulLanguage } from './config'

export interface AiSimulLanguageOption {
  langCode: string
  label: string
}

/** The languages under one heading of a list. */
export interface AiSimulLanguageGroup {
  key: string
  label: string
  /** In the column that leads to the groups. */
  navigationLabel: string
  /** Holds languages that stand in another group too. */
  isCommon: boolean
  options: AiSimulLanguageOption[]
}

export const CHINESE_LANG = 'cmn-Hans-CN'
export const ENGLISH_LANG = 'en-US'

/** The only pair for which the service clones voices and knows the terms of industries. */
export const isChineseWithEnglish = (source: string, target: string) =>
  (source === CHINESE_LANG && target === ENGLISH_LANG) ||
  (source === ENGLISH_LANG && target === CHINESE_LANG)

const ETHNIC_GROUP_CN = '民族语言'
const ETHNIC_GROUP_EN = 'Ethnic language'
const DIALECT_GROUP_CN = '方言'
const DIALECT_GROUP_EN = 'Dialect'

/** Beside a language of the country, "Chinese" would say too little. */
const CHINESE_LABEL_WITH_ETHNIC = { zh: '汉语', en: 'Mandarin' }

const isEthnic = (language: AiSimulLanguage | undefined) =>
  language?.sortCN === ETHNIC_GROUP_CN || language?.enSort === ETHNIC_GROUP_EN

const isChinese = (locale: AppLanguage) => locale === 'zh-cn'

/** What a language is called beside the one that it is paired with. */
export function getLocalizedName(
  { langCode, langNameCN, langNameEn }: AiSimulLanguage,
  paired: AiSimulLanguage | undefined,
  locale: AppLanguage,
) {
  if (langCode === CHINESE_LANG && isEthnic(paired)) {
    return CHINESE_LABEL_WITH_ETHNIC[isChinese(locale) ? 'zh' : 'en']
  }
  return (isChinese(locale) ? langNameCN : langNameEn) ?? langCode
}

interface Offer {
  /** In the order of the configuration. */
  languages: readonly AiSimulLanguage[]
  paired: AiSimulLanguage | undefined
  /** Codes of the languages that were chosen lately. */
  common: readonly string[]
  commonLabel: string
  locale: AppLanguage
}

export function buildLanguageGroups({ languages, paired, common, commonLabel, locale }: Offer) {
  const { compare } = new Intl.Collator(isChinese(locale) ? 'zh-Hans-CN' : 'en-US')
  const optionOf = (language: AiSimulLanguage): AiSimulLanguageOption => ({
    langCode: language.langCode,
    label: getLocalizedName(language, paired, locale),
  })

  const byHeading = new Map<string, AiSimulLanguageOption[]>()
  for (const language of languages) {
    const heading = (isChinese(locale) ? language.sortCN : language.enSort) ?? ''
    const options = byHeading.get(heading) ?? []
    byHeading.set(heading, options)
    options.push(optionOf(language))
  }
  const groups = [...byHeading]
    .map(
      ([key, options]): AiSimulLanguageGroup => ({
        key,
        label: key,
        navigationLabel: navigationLabels[key] ?? key,
        isCommon: false,
        options: options.toSorted((a, b) => compare(a.label, b.label)),
      }),
    )
    .toSorted((a, b) => rankOf(a.key) - rankOf(b.key) || compare(a.key, b.key))

  const commonOptions = common.flatMap(code => {
    const language = languages.find(({ langCode }) => langCode === code)
    return language ? [optionOf(language)] : []
  })
  if (commonOptions.length === 0) return groups
  const first = { key: 'common', label: commonLabel, navigationLabel: '', isCommon: true }
  return [{ ...first, options: commonOptions }, ...groups]
}

const navigationLabels: Readonly<Record<string, string>> = {
  [ETHNIC_GROUP_CN]: '民',
  [ETHNIC_GROUP_EN]: 'E',
  [DIALECT_GROUP_CN]: '方',
  [DIALECT_GROUP_EN]: 'D',
}

function rankOf(key: string) {
  if (key === DIALECT_GROUP_CN || key === DIALECT_GROUP_EN) return 2
  return key === ETHNIC_GROUP_CN || key === ETHNIC_GROUP_EN ? 1 : 0
}
