/** Brings the results of both routes into one transcript of turns, in the order of their first appearance. */
import type { AiSimulSide, AiSimulTranscriptItem } from '../../../bridge/contract'
import { type PairedParagraph, ParagraphSegmenter } from '../../../paragraph-segmenter'
import { SIDES } from '../route/protocol'
import type { AiSimulTranscriptUpdate } from '../route/route-reply'
import { SerialFilter } from './serial-filter'

interface RouteLanguages {
  sourceLang: string
  targetLang: string
}

type SyntheticItem = Omit<AiSimulTranscriptItem, 'turnId' | 'order'>

interface Turn {
  order: number
  /** Absent while it has no words. */
  item?: AiSimulTranscriptItem
}

class Side {
  readonly segmenter = new ParagraphSegmenter()
  readonly filters = { iat: new SerialFilter(), its: new SerialFilter() }
  readonly turns: Turn[] = []

  resetTransportState() {
    // The next connection counts anew, and its words don't go on with those that were being said.
    this.segmenter.forceSegmentation()
    this.filters.iat.reset()
    this.filters.its.reset()
  }
}

export class TranscriptAssembler {
  #sides = { local: new Side(), remote: new Side() }
  /** What has come since it was last asked for, by order. */
  #changes = new Map<number, AiSimulTranscriptItem | undefined>()
  #order = 0
  #revision = 0

  /** Answers whether the result brought anything new. */
  ingest(update: AiSimulTranscriptUpdate, languages: RouteLanguages) {
    const { segmenter, filters } = this.#sides[update.side]
    if (!filters[update.type].accept(update)) return false
    const { type, text, final, segmentStart, segmentSerial, textSerial } = update
    const isSegmented =
      segmentStart && segmentSerial ? segmenter.segmentBySerial(segmentSerial) : false
    const result = {
      text,
      isFinal: final,
      begin: update.beginMs ?? 0,
      end: update.endMs ?? 0,
      textSerial,
    }
    if (type === 'iat') {
      const startsHere = segmentStart && !isSegmented
      segmenter.ingestIat({ ...result, segmentStart: startsHere, lang: languages.sourceLang })
    } else {
      segmenter.ingestIts({ ...result, segmentStart: false, lang: languages.targetLang })
    }
    this.rebuildSide(update.side, languages)
    this.#revision += 1
    return true
  }

  reserveOrder() {
    return this.#order++
  }

  /** Adds a turn that nobody spoke. */
  append(item: SyntheticItem, order = this.reserveOrder()) {
    this.#changes.set(order, { ...item, turnId: `synthetic:${item.side}:${order}`, order })
    this.#revision += 1
  }

  /** Only the last turns may have changed, so that a word costs the same after hours. */
  rebuildSide(name: AiSimulSide, languages: RouteLanguages) {
    const { segmenter, turns } = this.#sides[name]
    const from = Math.max(0, turns.length - 2)
    const latest = segmenter.snapshotPaired({ includeEmptyCurrent: true, from })
    for (const [place, paragraphs] of latest.entries()) {
      turns[from + place] ??= { order: this.reserveOrder() }
      const turn = turns[from + place]!
      // A turn keeps the languages in which it was spoken, also after a switch.
      const item = speechItem(paragraphs, name, turn.order, turn.item ?? languages)
      turn.item = hasText(item) ? item : undefined
      this.#changes.set(turn.order, turn.item)
    }
  }

  /** What has changed since the last call, in order; turns that have lost their words have no item. */
  takeChanges() {
    const changes = [...this.#changes].sort(([one], [other]) => one - other)
    this.#changes.clear()
    return { revision: this.#revision, changes }
  }

  /** The newest turn of a route whose translation can be spoken. */
  latestSpeechTurnId(side: AiSimulSide) {
    return this.#sides[side].turns.findLast(({ item }) => item?.translatedText.trim())?.item?.turnId
  }

  /** Whether anybody has been understood. */
  hasSpeech() {
    return Object.values(this.#sides).some(({ turns }) => turns.some(({ item }) => item))
  }

  /** For new connections, which count their results anew. */
  resetTransportState() {
    this.#sides.local.resetTransportState()
    this.#sides.remote.resetTransportState()
  }

  /** Ends the current turn of both routes. */
  forceSegmentation(languages: Record<AiSimulSide, RouteLanguages>) {
    for (const side of SIDES) {
      this.#sides[side].segmenter.forceSegmentation()
      this.rebuildSide(side, languages[side])
    }
    this.#revision += 1
  }

  reset() {
    this.#sides = { local: new Side(), remote: new Side() }
    this.#changes.clear()
    this.#order = 0
    this.#revision = 0
  }
}

const hasText = (item: AiSimulTranscriptItem) =>
  item.sourceText.trim() !== '' || item.translatedText.trim() !== ''

function speechItem(
  { turnId, source, target, sourceFinal, targetFinal }: PairedParagraph,
  side: AiSimulSide,
  order: number,
  languages: RouteLanguages,
): AiSimulTranscriptItem {
  const begins = [source?.bg, target?.bg].filter(time => time !== undefined && time >= 0)
  const ends = [source?.ed, target?.ed].filter(time => time !== undefined && time > 0)
  return {
    turnId: `${side}:${turnId}`,
    order,
    kind: 'speech',
    side,
    sourceLang: source?.lang || languages.sourceLang,
    targetLang: target?.lang || languages.targetLang,
    sourceText: textOf(source),
    translatedText: textOf(target),
    sourceFinal,
    translatedFinal: targetFinal,
    beginMs: begins.length > 0 ? Math.min(...(begins as number[])) : undefined,
    endMs: ends.length > 0 ? Math.max(...(ends as number[])) : undefined,
  }
}

const textOf = (paragraph: PairedParagraph['source']) =>
  paragraph ? paragraph.finalText + paragraph.pendingText : ''
