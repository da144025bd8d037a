import type { LibraryRecord } from './library'

export interface Caption {
  bg: number
  srcText: string
  targetText: string
  srcLang: string
  targetLang: string
}

interface Transcript {
  res: {
    srcLang: string
    targetLang: string
    ps: Pick<Caption, 'bg' | 'srcText' | 'targetText'>[]
  }[]
}

/** What was said in an interpretation, line by line. */
export function captionsOf({ content }: LibraryRecord): Caption[] {
  const { res = [] } = (content.transResult ?? {}) as Partial<Transcript>
  return res.flatMap(({ ps, srcLang, targetLang }) =>
    ps.map(caption => ({ ...caption, srcLang, targetLang })),
  )
}
