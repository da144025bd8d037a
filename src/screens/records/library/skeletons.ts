/*
 * Fixed placeholder layouts for each record type, composed in steps: bars make a card, cards a
 * column, and six columns a layout. Cards and whole layouts are shared between types, so a change
 * to one card shows wherever it is used. The exported table is keyed by RecordType, so a new scene
 * fails type checking until it is given a layout.
 */
import type { RecordType } from './record-model'

/** Width (pixels, or a share of the card) and height of a bar, and the space below it. */
type Bar = readonly [width: number | string, height: number, below: number]

/**
 * The height is stated, not summed from the parts, and does not follow when a bar changes: T1's
 * bars with their gaps take 144 and its footer 18, which leaves 54 of its 216.
 */
interface SkeletonCard {
  height: number
  bars: readonly Bar[]
  /** What stands at the left of the last row, and the squares at its right. */
  footer: {
    left: number | string
    height: number
    isRight?: boolean
    square: readonly [number, number]
  }
}

const title = (width: number): Bar => [width, 16, 16]
/**
 * Without "as const" the square would widen to number[] and no longer fit the pair that
 * SkeletonCard asks for.
 */
const small = { left: 104, height: 16, square: [16, 16] } as const
const wide = { left: '40%', height: 18, square: [18, 18] } as const
const picture = (height: number): SkeletonCard['bars'] => [title(140), ['100%', height, 16]]

const T1: SkeletonCard = {
  height: 216,
  bars: [title(140), ['100%', 22, 6], ['34%', 22, 6], ['100%', 22, 6], ['76%', 22, 6]],
  footer: wide,
}
const T2: SkeletonCard = {
  height: 160,
  bars: [title(120), ['100%', 22, 6], ['60%', 22, 6]],
  footer: wide,
}
const I1: SkeletonCard = { height: 464, bars: picture(360), footer: small }
const I2: SkeletonCard = { height: 248, bars: picture(144), footer: small }
/**
 * In the footer, left has to come after the spread, so that 40% replaces the 104 of small.
 */
const A1: SkeletonCard = {
  height: 154,
  bars: [title(140), ['100%', 22, 12], ['34%', 16, 0]],
  footer: { ...small, left: '40%' },
}
const A2: SkeletonCard = {
  height: 180,
  bars: [title(140), [185, 22, 12], [210, 16, 10], [210, 16, 0]],
  footer: { ...small, left: 61, isRight: true },
}
const S1: SkeletonCard = {
  height: 154,
  bars: [title(140), ['100%', 22, 6], ['34%', 16, 6]],
  footer: { ...wide, square: [18, 16] },
}
const S2: SkeletonCard = {
  height: 180,
  bars: [title(140), ['78%', 22, 6], ['100%', 16, 6], ['25%', 16, 6]],
  footer: { ...wide, square: [18, 16] },
}
const D: SkeletonCard = {
  height: 286,
  bars: [title(140), [140, 22, 16], ['100%', 144, 16]],
  footer: small,
}

type Columns = readonly (readonly SkeletonCard[])[]

const all: Columns = [
  [A1, I2, T1, I2],
  [I1, A1, T2, I2],
  [T1, T1, I2, A2],
  [I1, T1, I1, A1],
  [A2, I2, T2, A1],
  [A1, I2, T2, A1],
]
const photos: Columns = [
  [I1, I2],
  [I2, I2],
  [I1, I1, I2],
  [I2, I2],
  [I1, I2],
  [I2, I2, I1],
]
const odd = [A1, A1, A1, A1, A1]
const even = [A2, A2, A2, A2, A2]
const interpretations: Columns = [odd, even, odd, even, odd, [A2, A1, A2, A1, A2]]
/**
 * Columns differ in length: with T1 and T2 the cards of the first add up to 752, those of the
 * second to 640.
 */
const pairs = (one: SkeletonCard, two: SkeletonCard): Columns => [
  [one, two, one, two],
  [two, two, two, two],
  [one, one, one, two],
  [one, two, one, two],
  [two, one, two, one],
  [one, two, two, one],
]
const texts = pairs(T1, T2)
const conversations = pairs(S1, S2)
const documents: Columns = Array.from({ length: 6 }, () => [D, D, D, D, D])

/** The placeholders that resemble the records to come. */
export const skeletons: Record<RecordType, Columns> = {
  all,
  doc: documents,
  ocr: photos,
  fyj_ocr: photos,
  simul: interpretations,
  'ai-simul': interpretations,
  text: texts,
  audio: texts,
  fyj_voice: texts,
  fyj_session: conversations,
  fyj_tape: conversations,
  fyj_lecture: conversations,
  fyj_assist: conversations,
  fyj_meeting: conversations,
  fyj_si_telecom: conversations,
}
