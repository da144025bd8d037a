import type { LanguageList } from './catalogue.mjs'

export interface EarbudLanguages {
  defaultPath: string
  version: string
  langList: {
    langCode: string
    langNameCN: string
    langNameEn: string
    sortCN: string
    enSort: string
    ttsConfig: { speakers: { voiceName: string }[]; speed: number }
  }[]
  hosts: object
  srcToTargetMap: Record<string, { targetLangCode: string }[]>
  targetToSrcMap: Record<string, { targetLangCode: string }[]>
}

export function createEarbudLanguages(list: LanguageList, version: string): EarbudLanguages
