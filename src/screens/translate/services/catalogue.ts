import { isRecord } from '@/common/is-record'
import type { AppLanguage } from '@/shell/bridge/contract'

/** The languages that the service offers, as it publishes them. */
export interface LangConfigV2 {
  dp?: unknown
  hs?: unknown
  ls: {
    lc: string
    attr: Partial<Record<NameLanguage, { ln: string; i: string }>>
    /** Whether the language can be spoken. */
    spt?: unknown
    /** Key of its speech settings. */
    tc?: string
  }[]
  tcm: Record<string, { se: number; path: string; hi: unknown; sk?: VoiceV2[] }>
  rs: { slc: string; tlc: string; spl: string; hi: unknown }[]
}

interface VoiceV2 {
  vn: string
  sex: string
  accent: string
}

/** The catalogue as the screens read it, in one interface language. */
export interface LangConfigV1 {
  defaultPath: unknown
  hosts: unknown
  langList: LangItem[]
  srcToTargetMap: Map<string, LangRelation[]>
  targetToSrcMap: Map<string, LangRelation[]>
}

export interface LangItem {
  langCode: string
  /** In the interface language. */
  langNameCN: string
  /** Initial under which the lists show the language; missing when it stands in no list. */
  sortCN?: string
  supportTTS?: boolean
  ttsConfig?: TtsConfig
}

export interface TtsConfig {
  speed: number
  path: string
  hostId: unknown
  speakers: { voiceName: string; sex: string; accent: string }[]
}

export interface LangRelation {
  hostId: unknown
  /** The language on the other side of the pair. */
  targetLangCode: string
  /** "1" when the large model serves the pair. */
  supportLLM: string
}

export type NameLanguage = 'zh_CN' | 'en'

export const nameLanguageOf = (locale: AppLanguage): NameLanguage =>
  locale === 'zh-cn' ? 'zh_CN' : 'en'

/** Raises an error for anything that is no catalogue. */
export function parseCatalogue(json: string): LangConfigV2 {
  const value: unknown = JSON.parse(json)
  const isCatalogue =
    isRecord(value) &&
    Array.isArray(value.ls) &&
    value.ls.every(entry => typeof entry?.lc === 'string' && isRecord(entry.attr)) &&
    Array.isArray(value.rs) &&
    value.rs.every(entry => typeof entry?.slc === 'string' && typeof entry.tlc === 'string') &&
    isRecord(value.tcm)
  if (!isCatalogue) throw new Error('Not a language catalogue')
  return value as unknown as LangConfigV2
}

/** Raises an error when a language has no name in the interface language. */
export function convertCatalogue(catalogue: LangConfigV2, names: NameLanguage): LangConfigV1 {
  const srcToTargetMap = new Map<string, LangRelation[]>()
  const targetToSrcMap = new Map<string, LangRelation[]>()
  for (const { slc, tlc, spl, hi } of catalogue.rs) {
    relate(srcToTargetMap, slc, { hostId: hi, targetLangCode: tlc, supportLLM: spl })
    relate(targetToSrcMap, tlc, { hostId: hi, targetLangCode: slc, supportLLM: spl })
  }
  return {
    defaultPath: catalogue.dp,
    hosts: catalogue.hs,
    langList: catalogue.ls.map(({ lc, attr, spt, tc = '' }) => {
      const name = attr[names]
      if (!name) throw new Error(`${lc} has no name in ${names}`)
      return {
        langCode: lc,
        langNameCN: name.ln,
        sortCN: name.i,
        supportTTS: Boolean(spt),
        ttsConfig: convertSpeech(catalogue.tcm[tc]),
      }
    }),
    srcToTargetMap,
    targetToSrcMap,
  }
}

function relate(map: Map<string, LangRelation[]>, code: string, relation: LangRelation) {
  const relations = map.get(code)
  if (relations) relations.push(relation)
  else map.set(code, [relation])
}

function convertSpeech(speech: LangConfigV2['tcm'][string] | undefined): TtsConfig | undefined {
  if (!speech) return undefined
  const { se, path, hi, sk = [] } = speech
  const speakers = sk.map(({ vn, sex, accent }) => ({ voiceName: vn, sex, accent }))
  return { speed: se, path, hostId: hi, speakers }
}

const initialOf = (language: LangItem | undefined) => [...(language?.sortCN ?? '')][0]

/** Rows of languages that share an initial. */
export function sortLangList(languages: readonly LangItem[]): LangItem[][] {
  const { compare } = new Intl.Collator()
  const rows: LangItem[][] = []
  for (const language of languages.toSorted((a, b) => compare(a.sortCN ?? '', b.sortCN ?? ''))) {
    const row = rows.at(-1)
    if (row && initialOf(row[0]) === initialOf(language)) row.push(language)
    else rows.push([language])
  }
  return rows
}
