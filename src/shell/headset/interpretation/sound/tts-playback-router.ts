/** Feeds the translated speech of one route to its player, in order and one piece at a time. */
import { OPUS_FRAME_BYTES, OPUS_FRAME_DURATION_MS } from './opus'

const MAX_QUEUE_MS = 10_000

interface TtsPlaybackOptions {
  /** Settles when the player has taken the piece. */
  feed(payload: Uint8Array, last: boolean): Promise<unknown>
  onError(error: unknown): void
  onQuality(droppedFrames: number, queueMs: number): void
}

interface Piece {
  payload: Uint8Array
  /** Ends an utterance. */
  last: boolean
}

export class TtsPlaybackRouter {
  #queue: Piece[] = []
  #queueBytes = 0
  #processing = false
  #enabled = false
  /** The beginning of the utterance is lost, so its rest is discarded. */
  #waitingForTranslationBoundary = false
  /** Advanced by every clear, so that a running loop notices it. */
  #generation = 0
  #drainResolvers: (() => void)[] = []

  constructor(private readonly options: TtsPlaybackOptions) {}

  getQueueMs = () => (this.#queueBytes / OPUS_FRAME_BYTES) * OPUS_FRAME_DURATION_MS

  /** Whether the route's player runs. */
  setEnabled(enabled: boolean) {
    if (enabled === this.#enabled) return
    this.#enabled = enabled
    if (enabled) return
    this.#waitingForTranslationBoundary = true
    this.#empty()
  }

  /** A new translation has begun: what comes now can be understood. */
  markTranslationBoundary() {
    if (this.#enabled) this.#waitingForTranslationBoundary = false
  }

  enqueue(payload: Uint8Array, last: boolean) {
    if (payload.length === 0) {
      if (last) this.#waitingForTranslationBoundary = false
      return
    }
    if (payload.length % OPUS_FRAME_BYTES !== 0) {
      const message = 'AI simul TTS payload is not aligned to 40-byte Opus frames'
      return this.options.onError(new Error(message))
    }
    if (!this.#enabled || this.#waitingForTranslationBoundary) {
      this.#waitingForTranslationBoundary = !last
      return
    }
    this.#queue.push({ payload: Uint8Array.from(payload), last })
    this.#queueBytes += payload.length
    this.#dropOldest()
    void this.#process()
  }

  clear() {
    this.#generation += 1
    this.#waitingForTranslationBoundary = false
    this.#empty()
  }

  /** Settles when everything has been fed. */
  drain(): Promise<void> {
    if (!this.#processing && this.#queue.length === 0) return Promise.resolve()
    return new Promise(resolve => this.#drainResolvers.push(resolve))
  }

  #dropOldest() {
    let dropped = 0
    while (this.getQueueMs() > MAX_QUEUE_MS && this.#queue.length > 1)
      dropped += this.#take()!.payload.length / OPUS_FRAME_BYTES
    if (dropped > 0) this.options.onQuality(dropped, this.getQueueMs())
  }

  #take() {
    const piece = this.#queue.shift()
    this.#queueBytes -= piece?.payload.length ?? 0
    return piece
  }

  #empty() {
    this.#queue = []
    this.#queueBytes = 0
    this.#releaseDrain()
  }

  #releaseDrain() {
    const resolvers = this.#drainResolvers
    this.#drainResolvers = []
    for (const resolve of resolvers) resolve()
  }

  async #process() {
    if (this.#processing) return
    this.#processing = true
    try {
      const generation = this.#generation
      while (generation === this.#generation && this.#enabled) {
        const piece = this.#take()
        if (!piece) break
        await this.options.feed(piece.payload, piece.last)
      }
    } catch (error) {
      this.options.onError(error)
    }
    this.#processing = false
    // Speech may have come after a clear, while the loop still fed what was before it.
    if (this.#queue.length > 0 && this.#enabled) void this.#process()
    else this.#releaseDrain()
  }
}
