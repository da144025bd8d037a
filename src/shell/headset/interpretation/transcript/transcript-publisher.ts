/** Tells the windows what has changed in the transcript, at most every 80 ms while words come in. */
import { isDeepStrictEqual } from 'node:util'
import type {
  AiSimulSessionEvent,
  AiSimulSnapshot,
  AiSimulTranscriptItem,
} from '../../../bridge/contract'
import type { TranscriptAssembler } from './transcript-assembler'

const TRANSCRIPT_PUBLISH_INTERVAL_MS = 80

export type Patch = Extract<AiSimulSessionEvent, { type: 'transcriptPatch' }>

export class TranscriptPublisher {
  #timer: NodeJS.Timeout | undefined
  #publishedAt = Number.NEGATIVE_INFINITY
  #revision = 0
  /** What the windows know, each turn at the place of its order. */
  #items: (AiSimulTranscriptItem | undefined)[] = []

  constructor(
    private readonly transcripts: TranscriptAssembler,
    private readonly send: (patch: Patch) => void,
  ) {}

  /** The transcript as the windows have been told of it; the next patch follows on it. */
  get published(): Pick<AiSimulSnapshot, 'transcriptRevision' | 'transcriptItems'> {
    const transcriptItems = this.#items.filter(item => item !== undefined)
    return { transcriptRevision: this.#revision, transcriptItems }
  }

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
    const { revision, changes } = this.transcripts.takeChanges()
    const patch: Patch = {
      type: 'transcriptPatch',
      baseRevision: this.#revision,
      revision,
      upserts: [],
      removedTurnIds: [],
    }
    for (const [order, item] of changes) {
      const known = this.#items[order]
      this.#items[order] = item
      if (isDeepStrictEqual(known, item)) continue
      if (item) patch.upserts.push(item)
      else if (known) patch.removedTurnIds.push(known.turnId)
    }
    this.#revision = revision
    this.#publishedAt = performance.now()
    this.send(patch)
  }
}
