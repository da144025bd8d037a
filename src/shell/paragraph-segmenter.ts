/**
 * Turns the recognition and the translation of live speech into paragraphs. Both sides are cut
 * together, so that source and target paragraph with the same index always say the same.
 */
import { randomUUID } from 'node:crypto'
import type { Paragraph, ParagraphSnapshot } from './bridge/contract'

/** One turn of the conversation. */
export interface PairedParagraph {
  /** Stays the same from the first words until the turn has long landed. */
  turnId: string
  /** Absent while the current turn has nothing on this side. */
  source?: Paragraph
  target?: Paragraph
  sourceFinal: boolean
  targetFinal: boolean
}

export interface SpeechResult {
  text: string
  /** Otherwise the next result of the same stream replaces it. */
  isFinal: boolean
  /** A new turn begins with it. */
  segmentStart: boolean
  /** Milliseconds from the start of the audio. */
  begin: number
  end: number
  lang: string
  /** The result's number within its stream, where the service counts. */
  textSerial?: number
}

interface Results {
  final: SpeechResult[]
  /** Replaced by the next result. */
  pending?: SpeechResult
}

/** The results of the current turn, and what came before. */
interface Side extends Results {
  /** Paragraphs of earlier turns; they never change. */
  landed: Paragraph[]
}

/** How far apart in time two results may end and still say the same. */
const MATCH_TOLERANCE = 500

const END_PUNCTUATION = '.?!"。？！»」།؟'
const MID_PUNCTUATION = ',;:，；：、،؛'
const LEADING_PUNCTUATION = new RegExp(`^\\s*([${END_PUNCTUATION}${MID_PUNCTUATION}]+)\\s*`)

const emptySide = (): Side => ({ final: [], landed: [] })

export class ParagraphSegmenter {
  #source = emptySide()
  #target = emptySide()
  #turnIds: string[] = []
  #currentTurnId: string = randomUUID()
  #lastSegmentStart: number | undefined
  #lastSerialBoundary: string | undefined

  /** Takes a recognition result. */
  ingestIat(result: SpeechResult) {
    this.#ingest(this.#source, result)
  }

  /** Takes a translation result. */
  ingestIts(result: SpeechResult) {
    this.#ingest(this.#target, result)
  }

  snapshot(): ParagraphSnapshot {
    return this.#snapshot(false)
  }

  /** Keeps the current paragraph of a side that has results without any text. */
  snapshotIncludingEmptyCurrent(): ParagraphSnapshot {
    return this.#snapshot(true)
  }

  /** From the given turn on; the last two that were there before may still change, all others stay. */
  snapshotPaired({ includeEmptyCurrent = false, from = 0 } = {}): PairedParagraph[] {
    const { source, target } = this.#snapshot(includeEmptyCurrent, from)
    const turns = source.length > target.length ? source : target
    return turns.map((_, index) => ({
      turnId: this.#turnIds[from + index] ?? this.#currentTurnId,
      source: source[index],
      target: target[index],
      sourceFinal: source[index]?.pendingText === '',
      targetFinal: target[index]?.pendingText === '',
    }))
  }

  /**
   * Ends the turn before the given serial numbers. Answers false when a result has no number: the
   * turn then ends by the time of its results, with the next one that starts a segment.
   */
  segmentBySerial([source, target]: readonly [source: number, target: number]) {
    const boundary = `${source}:${target}`
    if (boundary === this.#lastSerialBoundary) return true
    const results = [...this.#source.final, ...this.#target.final]
    if (results.some(({ textSerial }) => textSerial === undefined)) return false

    this.#lastSerialBoundary = boundary
    const [sourceEnded, sourceRest] = divide(this.#source.final, source)
    const [targetEnded, targetRest] = divide(this.#target.final, target)
    this.#land({ final: sourceEnded }, { final: targetEnded })
    this.#source.final = sourceRest
    this.#target.final = targetRest
    return true
  }

  /** Ends the current turn with all that it has; what was pending stays as it is. */
  forceSegmentation() {
    this.#land(this.#source, this.#target)
    this.#source = { final: [], landed: this.#source.landed }
    this.#target = { final: [], landed: this.#target.landed }
    this.resetTransportState()
  }

  /** For a new connection, which counts its serial numbers anew. */
  resetTransportState() {
    this.#lastSegmentStart = undefined
    this.#lastSerialBoundary = undefined
  }

  reset() {
    this.#source = emptySide()
    this.#target = emptySide()
    this.#turnIds = []
    this.#currentTurnId = randomUUID()
    this.resetTransportState()
  }

  #ingest(side: Side, result: SpeechResult) {
    if (result.segmentStart && this.#isNewSegment(result.textSerial)) this.#segmentByTime(side)
    side.pending = result.isFinal ? undefined : result
    if (result.isFinal) side.final.push(result)
  }

  /** Both streams announce the same segment; the turn must end only once. */
  #isNewSegment(serial: number | undefined) {
    if (serial === undefined) return true
    if (serial === this.#lastSegmentStart) return false
    this.#lastSegmentStart = serial
    return true
  }

  /** Ends the turn where both sides have come equally far; what one side has beyond that moves on. */
  #segmentByTime(trigger: Side) {
    const other = trigger === this.#source ? this.#target : this.#source
    const reached = endOf(trigger.final)
    const otherReached = endOf(other.final)
    const [behind, ahead] = reached < otherReached ? [trigger, other] : [other, trigger]

    const match = findMatchPoint(ahead.final, Math.min(reached, otherReached))
    const beyond = ahead.final.splice(match + 1)
    this.#land({ final: this.#source.final }, { final: this.#target.final })
    behind.final = []
    ahead.final = beyond
  }

  #land(source: Results, target: Results) {
    if (!textOf(source).trim() && !textOf(target).trim()) return
    append(this.#source.landed, landedParagraph(source))
    append(this.#target.landed, landedParagraph(target))
    this.#turnIds.push(this.#currentTurnId)
    this.#currentTurnId = randomUUID()
  }

  #snapshot(includeEmpty: boolean, from = 0): ParagraphSnapshot {
    return {
      source: paragraphsOf(this.#source, includeEmpty, from),
      target: paragraphsOf(this.#target, includeEmpty, from),
    }
  }
}

function paragraphsOf(side: Side, includeEmpty: boolean, from: number) {
  const paragraphs = side.landed.slice(from)
  const current = currentParagraph(side, includeEmpty)
  if (current) append(paragraphs, current)
  return paragraphs
}

function currentParagraph(side: Side, includeEmpty: boolean): Paragraph | undefined {
  const text = textOf(side)
  const isShown = includeEmpty ? side.pending || side.final.length > 0 : text !== ''
  if (!isShown) return
  const shown = text.trim()
  const pendingText = side.pending?.text.trim() ?? ''
  return {
    id: randomUUID(),
    // With the space that the service puts between the two.
    finalText: shown.slice(0, shown.length - pendingText.length),
    pendingText,
    ...placeOf(side),
  }
}

const landedParagraph = (results: Results): Paragraph => ({
  id: randomUUID(),
  finalText: textOf(results).trim(),
  pendingText: '',
  ...placeOf(results),
})

function placeOf({ final, pending }: Results) {
  const first = final[0] ?? pending
  const last = final.at(-1) ?? pending
  return { bg: first?.begin ?? 0, ed: last?.end ?? 0, lang: first?.lang ?? '' }
}

const textOf = ({ final, pending }: Results) =>
  final.map(({ text }) => text).join('') + (pending?.text ?? '')
const endOf = (results: SpeechResult[]) => results.at(-1)?.end ?? 0

function divide(results: SpeechResult[], serial: number) {
  const isBefore = ({ textSerial = 0 }: SpeechResult) => textSerial < serial
  return [results.filter(isBefore), results.filter(result => !isBefore(result))] as const
}

/** The newest result that ends at about the given time; without one the whole list belongs together. */
function findMatchPoint(results: SpeechResult[], time: number) {
  const match = results.findLastIndex(({ end }) => Math.abs(end - time) <= MATCH_TOLERANCE)
  return match < 0 ? results.length - 1 : match
}

/**
 * Punctuation that arrives with the next paragraph belongs to the end of the one before. All others stay
 * the same objects, so that whoever has seen them knows them again.
 */
function append(paragraphs: Paragraph[], next: Paragraph) {
  const previous = paragraphs.at(-1)
  const { punctuation, rest } = extractLeadingPunctuation(next.finalText)
  if (!previous || !punctuation) return void paragraphs.push(next)
  const ended = { ...previous, finalText: previous.finalText + punctuation }
  paragraphs.splice(-1, 1, ended, { ...next, finalText: rest })
}

export function extractLeadingPunctuation(text: string) {
  const match = LEADING_PUNCTUATION.exec(text)
  if (!match) return { punctuation: '', rest: text.trimStart() }
  return { punctuation: match[1]!, rest: text.slice(match[0].length) }
}
