/** Brings the results of both routes into one transcript of turns, in the order of their first appearance. */
import type { AiSimulSide, AiSimulTranscriptItem } from '../../bridge/contract'
import { type PairedParagraph, ParagraphSegmenter } from '../../realtime/paragraph-segmenter'
import type { AiSimulTranscriptUpdate } from './route-reply'
import { SerialFilter } from './serial-filter'

export interface RouteLanguages {
  sourceLang: string
  targetLang: string
}

type SyntheticItem = Omit<AiSimulTranscriptItem, 'turnId' | 'order'>

class Side {
  readonly segmenter = new ParagraphSegmenter()
  readonly filters = { iat: new SerialFilter(), its: new SerialFilter() }

  resetTransportState() {
    this.segmenter.resetTransportState()
    this.filters.iat.reset()
    this.filters.its.reset()
  }
}

export class TranscriptAssembler {
  readonly #items = new Map<string, AiSimulTranscriptItem>()
  readonly #orders = new Map<string, number>()
  readonly #sides = { local: new Side(), remote: new Side() }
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
    const turnId = `synthetic:${item.side}:${order}`
    this.#orders.set(turnId, order)
    this.#items.set(turnId, { ...item, turnId, order })
    this.#revision += 1
  }

  rebuildSide(side: AiSimulSide, languages: RouteLanguages) {
    for (const key of this.#items.keys()) if (key.startsWith(`${side}:`)) this.#items.delete(key)
    const turns = this.#sides[side].segmenter.snapshotPaired({ includeEmptyCurrent: true })
    for (const turn of turns) {
      const turnId = `${side}:${turn.turnId}`
      const item = speechItem(turn, side, languages)
      const order = this.#orders.get(turnId) ?? this.reserveOrder()
      this.#orders.set(turnId, order)
      if (hasText(item)) this.#items.set(turnId, { ...item, turnId, order })
    }
  }

  snapshot() {
    const items = [...this.#items.values()].sort((one, other) => one.order - other.order)
    return { revision: this.#revision, items }
  }

  /** The newest turn of a route whose translation can be spoken. */
  latestSpeechTurnId(side: AiSimulSide) {
    let latest: AiSimulTranscriptItem | undefined
    for (const item of this.#items.values()) {
      if (item.side !== side || item.kind !== 'speech' || !item.translatedText.trim()) continue
      if (!latest || item.order > latest.order) latest = item
    }
    return latest?.turnId
  }

  /** Whether anybody has been understood. */
  hasSpeech() {
    return [...this.#items.values()].some(item => item.kind === 'speech')
  }

  /** For new connections, which count their results anew. */
  resetTransportState() {
    this.#sides.local.resetTransportState()
    this.#sides.remote.resetTransportState()
  }

  /** Ends the current turn of both routes. */
  forceSegmentation(languages: Record<AiSimulSide, RouteLanguages>) {
    for (const side of ['local', 'remote'] as const) {
      this.#sides[side].segmenter.forceSegmentation()
      this.rebuildSide(side, languages[side])
    }
    this.#revision += 1
  }

  reset() {
    this.#items.clear()
    this.#orders.clear()
    for (const side of Object.values(this.#sides)) side.segmenter.reset()
    this.resetTransportState()
    this.#order = 0
    this.#revision = 0
  }
}

const hasText = (item: SyntheticItem) =>
  item.sourceText.trim() !== '' || item.translatedText.trim() !== ''

function speechItem(
  { source, target, sourceFinal, targetFinal }: PairedParagraph,
  side: AiSimulSide,
  languages: RouteLanguages,
): SyntheticItem {
  const begins = [source?.bg, target?.bg].filter(time => time !== undefined && time >= 0)
  const ends = [source?.ed, target?.ed].filter(time => time !== undefined && time > 0)
  return {
    kind: 'speech',
    side,
    // A turn keeps the languages in which it was spoken, also after a switch.
    sourceLang: source?.lang || languages.sourceLang,
    targetLang: target?.lang || languages.targetLang,
    sourceText: textOf(source),
    translatedText: textOf(target),
    sourceFinal,
    translatedFinal: targetFinal,
    ...(begins.length > 0 && { beginMs: Math.min(...(begins as number[])) }),
    ...(ends.length > 0 && { endMs: Math.max(...(ends as number[])) }),
  }
}

const textOf = (paragraph: PairedParagraph['source']) =>
  paragraph ? paragraph.finalText + paragraph.pendingText : ''
