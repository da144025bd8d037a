import { diffWordsWithSpace } from 'diff'

export interface TextRun {
  kind: 'equal' | 'insert' | 'delete'
  text: string
}

/** Longest search for the smallest difference; two texts with little in common are shown one after the other. */
const LIMIT = 200

/** What became of a text, word by word; Chinese and other texts without spaces are cut into words too. */
export function findWordChanges(original: string, polished: string): TextRun[] {
  const intlSegmenter = new Intl.Segmenter(undefined, { granularity: 'word' })
  const runs = diffWordsWithSpace(original, polished, { intlSegmenter, timeout: LIMIT })
  if (!runs) {
    return [
      { kind: 'delete', text: original },
      { kind: 'insert', text: polished },
    ]
  }
  return runs.map(({ added, removed, value }) => ({
    kind: added ? 'insert' : removed ? 'delete' : 'equal',
    text: value,
  }))
}
