import { describe, expect, it, vi } from 'vitest'
import { copyTextOf } from './copy-text'
import type { RecordDetail } from './detail-model'
import { scrollOfDrag, thumbOf } from './scroll-thumb'

vi.mock('../library/record-model', () => ({ isAiSimulRecord: () => false }))

const pair = (name: string) => ({ srcText: `${name}1`, targetText: `${name}2` })
const languages = { srcLang: 'en-US', targetLang: 'cmn-Hans-CN' }

it.each<[string, Partial<RecordDetail>, string]>([
  ['a text', { scene: 'text', ...pair('a') }, 'a1\na2'],
  ['an empty text', { scene: 'text' }, '\n'],
  [
    'a photo',
    {
      scene: 'ocr',
      ocrText: [
        { seq: 1, ...pair('a') },
        { seq: 2, ...pair('b') },
      ],
    },
    'a1b1\na2b2',
  ],
  ['a photo without sentences', { scene: 'fyj_ocr', ocrText: [], ...pair('a') }, '\n'],
  ['a photo from before', { scene: 'ocr', ...pair('a') }, 'a1\na2'],
  [
    'an interpretation',
    {
      scene: 'simul',
      transResult: {
        res: [
          { ...languages, ps: [pair('a'), pair('b')] },
          languages,
          { ...languages, ps: [pair('c')] },
        ],
      },
    },
    'a1\na2\nb1\nb2\nc1\nc2',
  ],
  [
    'a conversation',
    {
      scene: 'fyj_tape',
      content: [
        { ...languages, ...pair('a') },
        { ...languages, ...pair('b') },
      ],
    },
    'a1\na2\nb1\nb2',
  ],
])('copies %s', (_, record, text) => {
  expect(copyTextOf({ recordId: '1', scene: 'text', ...languages, ...record })).toBe(text)
})

describe('the thumb of a preview', () => {
  it('shows where the reader is', () => {
    expect(thumbOf({ top: 0, height: 400, content: 400 })).toEqual({ height: 12, top: 20 })
    expect(thumbOf({ top: 400, height: 400, content: 1600 })).toEqual({ height: 100, top: 120 })
    expect(thumbOf({ top: 1200, height: 400, content: 1600 })).toEqual({ height: 100, top: 292 })
  })

  it('reaches both ends when it is dragged', () => {
    const view = { top: 0, height: 400, content: 1600 }
    expect([-50, 20, 170, 320, 900].map(top => scrollOfDrag(view, top))).toEqual([
      0, 0, 600, 1200, 1200,
    ])
  })
})
