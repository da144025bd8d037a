/** Brings the results of both routes into one transcript of turns, in the order of their first appearance. */
import type { AiSimulSide, AiSimulTranscriptItem } from '../../bridge/contract'
import { type PairedParagraph, ParagraphSegmenter } from '../../realtime/paragraph-segmenter'
import { SIDES } from './protocol'
import type { AiSimulTranscriptUpdate } from './route-reply'
import { SerialFilter } from './serial-filter'

interface RouteLanguages {
  sourceLang: string
  targetLang: string
}

type SyntheticItem = Omit<AiSimulTranscriptItem, 'turnId' | 'order'>

/** A turn as it was last shown; most never change again. */
interface KnownTurn {
  order: number
  source?: PairedParagraph['source']
  target?: PairedParagraph['target']
  item?: AiSimulTranscriptItem
}

class Side {
  readonly segmenter = new ParagraphSegmenter()
  readonly filters = { iat: new SerialFilter(), its: new SerialFilter() }
  readonly turns = new Map<string, KnownTurn>()
  items: AiSimulTranscriptItem[] = []

  resetTransportState() {
    this.segmenter.resetTransportState()
    this.filters.iat.reset()
    this.filters.its.reset()
  }

  reset() {
    this.segmenter.reset()
    this.turns.clear()
    this.items = []
    this.resetTransportState()
  }
}

export class TranscriptAssembler {
  readonly #sides = { local: new Side(), remote: new Side() }
  #synthetic: AiSimulTranscriptItem[] = []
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
    this.#synthetic.push({ ...item, turnId: `synthetic:${item.side}:${order}`, order })
    this.#revision += 1
  }

  rebuildSide(name: AiSimulSide, languages: RouteLanguages) {
    const side = this.#sides[name]
    side.items = side.segmenter.snapshotPaired({ includeEmptyCurrent: true }).flatMap(turn => {
      const turnId = `${name}:${turn.turnId}`
      const known = side.turns.get(turnId)
      const { source, target } = turn
      if (known && known.source === source && known.target === target) return known.item ?? []
      const order = known?.order ?? this.reserveOrder()
      const spoken = speechItem(turn, name, languages)
      const item = hasText(spoken) ? { ...spoken, turnId, order } : undefined
      side.turns.set(turnId, { order, source, target, item })
      return item ?? []
    })
  }

  snapshot() {
    const { local, remote } = this.#sides
    const items = [...this.#synthetic, ...local.items, ...remote.items]
    items.sort((one, other) => one.order - other.order)
    return { revision: this.#revision, items }
  }

  /** The newest turn of a route whose translation can be spoken. */
  latestSpeechTurnId(side: AiSimulSide) {
    return this.#sides[side].items.findLast(item => item.translatedText.trim())?.turnId
  }

  /** Whether anybody has been understood. */
  hasSpeech() {
    return Object.values(this.#sides).some(({ items }) => items.length > 0)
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
    for (const side of Object.values(this.#sides)) side.reset()
    this.#synthetic = []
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
