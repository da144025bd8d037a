/** Tells the windows what has changed in the transcript, at most every 80 ms while words come in. */
import type { AiSimulSessionEvent, AiSimulTranscriptItem } from '../../bridge/contract'
import type { TranscriptAssembler } from './transcript-assembler'

const TRANSCRIPT_PUBLISH_INTERVAL_MS = 80

type Patch = Extract<AiSimulSessionEvent, { type: 'transcriptPatch' }>

export class TranscriptPublisher {
  #timer: NodeJS.Timeout | undefined
  #publishedAt = Number.NEGATIVE_INFINITY
  #revision = 0
  #items: AiSimulTranscriptItem[] = []

  constructor(
    private readonly transcripts: TranscriptAssembler,
    private readonly send: (patch: Patch, items: AiSimulTranscriptItem[]) => void,
  ) {}

  publish(immediate = false) {
    if (immediate) return this.#flush()
    const wait = this.#publishedAt + TRANSCRIPT_PUBLISH_INTERVAL_MS - performance.now()
    this.#timer ??= setTimeout(() => this.#flush(), Math.max(0, wait))
  }

  reset() {
    this.#cancel()
    this.#publishedAt = Number.NEGATIVE_INFINITY
    this.#revision = 0
    this.#items = []
  }

  #cancel() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  #flush() {
    this.#cancel()
    const { revision, items } = this.transcripts.snapshot()
    const published = new Map(this.#items.map(item => [item.turnId, item]))
    const upserts = items.filter(item => !isSame(published.get(item.turnId), item))
    for (const { turnId } of items) published.delete(turnId)
    const patch: Patch = {
      type: 'transcriptPatch',
      baseRevision: this.#revision,
      revision,
      upserts,
      removedTurnIds: [...published.keys()],
    }
    this.#items = items
    this.#revision = revision
    this.#publishedAt = performance.now()
    this.send(patch, items)
  }
}

const fields: (keyof AiSimulTranscriptItem)[] = [
  'order',
  'kind',
  'side',
  'sourceLang',
  'targetLang',
  'sourceText',
  'translatedText',
  'sourceFinal',
  'translatedFinal',
  'beginMs',
  'endMs',
]

const isSame = (one: AiSimulTranscriptItem | undefined, other: AiSimulTranscriptItem) =>
  one === other || (one !== undefined && fields.every(field => one[field] === other[field]))
