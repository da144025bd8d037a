export interface LanguageList {
  voices: Record<string, { vn: string; sex: string; accent: string }[]>
  largeModel: string[]
  languages: { code: string; zh: string; initial: string; en: string; voices?: string }[]
}

export interface Catalogue {
  dp: string
  hs: unknown[]
  ls: { lc: string; attr: Record<string, { ln: string; i: string }>; spt: boolean; tc: string }[]
  tcm: Record<string, { se: number; path: string; hi: string; sk: LanguageList['voices'][string] }>
  rs: { slc: string; tlc: string; spl: string; hi: string }[]
}

export function createCatalogue(list: LanguageList): Catalogue
