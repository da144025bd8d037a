import { beforeEach, describe, expect, it } from 'vitest'
import { extractLeadingPunctuation, ParagraphSegmenter } from './paragraph-segmenter'

let segmenter: ParagraphSegmenter
beforeEach(() => {
  segmenter = new ParagraphSegmenter()
})

const result = (
  text: string,
  isFinal: boolean,
  segmentStart: boolean,
  begin: number,
  end: number,
  lang: string,
  textSerial?: number,
) => ({ text, isFinal, segmentStart, begin, end, lang, textSerial })

/** A final result that ends at the given time, or one of the given number. */
const heard = (text: string, ed: number, serial?: number) =>
  segmenter.ingestIat(result(text, true, false, ed - 1000, ed, 'en-US', serial))
const translated = (text: string, ed: number, serial?: number) =>
  segmenter.ingestIts(result(text, true, false, ed - 1000, ed, 'cmn-Hans-CN', serial))
const beginSegment = (text = 'next', serial?: number) =>
  segmenter.ingestIat(result(text, false, true, 0, 0, 'en-US', serial))

/** Both sides, turn by turn, as a reader sees them. */
const turns = () =>
  segmenter
    .snapshotPaired()
    .map(({ source, target }) =>
      [source, target].map(side => side && side.finalText + side.pendingText),
    )

describe('the current paragraph', () => {
  it('shows the latest partial result until it is final', () => {
    expect(segmenter.snapshot()).toEqual({ source: [], target: [] })
    segmenter.ingestIat(result('Good', false, false, 0, 300, 'en-US'))
    segmenter.ingestIat(result('Good mor', false, false, 0, 600, 'en-US'))
    expect(segmenter.snapshot().source).toMatchObject([{ finalText: '', pendingText: 'Good mor' }])
    heard('Good morning.', 1400)
    segmenter.ingestIts(result('早', false, false, 0, 300, 'cmn-Hans-CN'))
    expect(segmenter.snapshotPaired()).toMatchObject([
      {
        source: { finalText: 'Good morning.', pendingText: '', bg: 400, ed: 1400, lang: 'en-US' },
        target: { finalText: '', pendingText: '早' },
        sourceFinal: true,
        targetFinal: false,
      },
    ])
  })

  it('is there without any text only for those who ask', () => {
    segmenter.ingestIat(result('', false, false, 0, 0, 'en-US'))
    expect(segmenter.snapshotPaired()).toEqual([])
    expect(segmenter.snapshotPaired({ includeEmptyCurrent: true })).toHaveLength(1)
  })
})

describe('a new segment', () => {
  it.each([
    [
      'translation behind',
      [1800, 4100, 6000],
      [2000, 4300],
      [
        ['ab', 'AB'],
        ['cnext', undefined],
      ],
    ],
    [
      'nothing close in time',
      [3000],
      [1000, 5000, 7000],
      [
        ['a', 'ABC'],
        ['next', undefined],
      ],
    ],
    [
      '500 ms apart',
      [1500, 3000],
      [1000],
      [
        ['a', 'A'],
        ['bnext', undefined],
      ],
    ],
    [
      '501 ms apart',
      [1501, 3000],
      [1000],
      [
        ['ab', 'A'],
        ['next', undefined],
      ],
    ],
    [
      'no translation yet',
      [1000],
      [],
      [
        ['a', ''],
        ['next', undefined],
      ],
    ],
    ['nothing final', [], [], [['next', undefined]]],
  ])('cuts both sides where they say the same: %s', (_, source, target, expected) => {
    source.forEach((ed, place) => void heard('abc'[place]!, ed))
    target.forEach((ed, place) => void translated('ABC'[place]!, ed))
    beginSegment()
    expect(turns()).toEqual(expected)
  })

  it('is cut once when both streams announce it by the same number', () => {
    heard('a', 1000)
    beginSegment('b', 7)
    segmenter.ingestIat(result('b', true, false, 0, 2000, 'en-US'))
    segmenter.ingestIts(result('A', true, true, 0, 1000, 'cmn-Hans-CN', 7))
    expect(turns()).toEqual([
      ['a', ''],
      ['b', 'A'],
    ])
    segmenter.resetTransportState()
    beginSegment('c', 7)
    expect(turns()).toHaveLength(3)
  })

  it('drops a blank turn', () => {
    heard(' ', 1000)
    beginSegment()
    expect(turns()).toEqual([['next', undefined]])
  })
})

describe('serial boundaries', () => {
  it('end the turn before them, each once', () => {
    for (const serial of [11, 12, 13]) heard(`${serial} `, serial * 1000, serial)
    for (const serial of [11, 12]) translated(`${serial}`, serial * 1000, serial)
    segmenter.ingestIat(result('more', false, false, 0, 0, 'en-US', 14))
    const expected = [
      ['11 12', '1112'],
      ['13 more', undefined],
    ]
    expect(segmenter.segmentBySerial([13, 13])).toBe(true)
    expect(turns()).toEqual(expected)
    expect(segmenter.segmentBySerial([13, 13])).toBe(true)
    expect(turns()).toEqual(expected)
  })

  it('are left to the caller when a result has no number', () => {
    heard('a', 1000, 1)
    translated('A', 1000)
    expect(segmenter.segmentBySerial([2, 2])).toBe(false)
    expect(turns()).toEqual([['a', 'A']])
  })
})

it('lands everything when forced to, what is pending too', () => {
  heard('We were ', 2000)
  segmenter.ingestIat(result('saying', false, false, 2000, 2500, 'en-US'))
  segmenter.forceSegmentation()
  segmenter.forceSegmentation()
  expect(segmenter.snapshot()).toMatchObject({
    source: [{ finalText: 'We were saying', pendingText: '', bg: 1000, ed: 2000 }],
    target: [{ finalText: '', bg: 0, ed: 0, lang: '' }],
  })
})

it('gives leading punctuation back to the paragraph before', () => {
  heard('，谢谢大家', 1000)
  segmenter.forceSegmentation()
  heard('！ 下面开始', 2000)
  segmenter.forceSegmentation()
  heard('。', 3000)
  expect(turns().map(([source]) => source)).toEqual(['，谢谢大家！', '下面开始。', ''])
  expect(turns().map(([source]) => source)).toEqual(['，谢谢大家！', '下面开始。', ''])
  expect(extractLeadingPunctuation(' ,ok')).toEqual({ punctuation: ',', rest: 'ok' })
})

it('keeps the name of a turn from its first words until the reset', () => {
  heard('a', 1000)
  const [turn] = segmenter.snapshotPaired()
  const [again] = segmenter.snapshotPaired()
  expect(again!.source!.id).not.toBe(turn!.source!.id)
  segmenter.forceSegmentation()
  const [landed] = segmenter.snapshotPaired()
  expect(landed!.turnId).toBe(turn!.turnId)
  expect(segmenter.snapshotPaired()[0]!.source!.id).toBe(landed!.source!.id)
  segmenter.reset()
  heard('b', 1000)
  expect(segmenter.snapshotPaired()).toMatchObject([{ source: { finalText: 'b' } }])
  expect(segmenter.snapshotPaired()[0]!.turnId).not.toBe(turn!.turnId)
})

it('changes only the last two turns and what comes after them', () => {
  let seed = 1
  const one = <T>(...choices: T[]) => {
    seed = (seed * 48271) % 2147483647
    return choices[seed % choices.length]!
  }
  let known: ReturnType<typeof segmenter.snapshotPaired> = []
  for (let end = 0; end < 400; end++) {
    const text = one('word ', '! word', '。', ' ', '')
    const ingest = one('ingestIat', 'ingestIts') as 'ingestIat' | 'ingestIts'
    const serial = one(end, undefined)
    if (one(true, false, false, false)) segmenter.segmentBySerial([end - 1, end - 2])
    if (one(...Array(30).fill(false), true)) segmenter.forceSegmentation()
    segmenter[ingest](result(text, one(true, false), one(true, false, false), end, end, '', serial))

    const from = Math.max(0, known.length - 2)
    const options = { includeEmptyCurrent: true }
    known = [...known.slice(0, from), ...segmenter.snapshotPaired({ ...options, from })]
    const whole = segmenter.snapshotPaired(options)
    const read = (turns: typeof whole) =>
      turns.map(({ turnId, source, target }) => [turnId, source?.finalText, target?.finalText])
    expect(read(known)).toEqual(read(whole))
  }
  expect(known.length).toBeGreaterThan(50)
})
