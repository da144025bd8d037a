/** Regroups the earbuds' frames into the packets that the service takes. */
import { OPUS_FRAME_BYTES, WS_PACKET_FRAMES } from './opus'

interface PacketizerResult {
  /** Complete packets, oldest first. */
  packets: Uint8Array[]
  /** How often a frame was missing, late or repeated. */
  sequenceGaps: number
  /** Length of a payload that was refused, else 0. */
  invalidBytes: number
}

/** A packet holds frames that follow each other; at a gap the partial packet is given up. */
export class OpusPacketizer {
  #pendingFrames: Uint8Array[] = []
  #lastSequence: number | undefined

  push(payload: Uint8Array, firstSequence: number): PacketizerResult {
    const result: PacketizerResult = { packets: [], sequenceGaps: 0, invalidBytes: 0 }
    if (payload.length === 0 || payload.length % OPUS_FRAME_BYTES !== 0) {
      this.reset()
      return { ...result, invalidBytes: payload.length }
    }
    for (let start = 0; start < payload.length; start += OPUS_FRAME_BYTES) {
      const sequence = firstSequence + start / OPUS_FRAME_BYTES
      const expected = this.#lastSequence === undefined ? sequence : this.#lastSequence + 1
      if (sequence !== expected) {
        result.sequenceGaps += 1
        this.#pendingFrames = []
      }
      if (sequence < expected) continue
      this.#lastSequence = sequence
      this.#pendingFrames.push(payload.subarray(start, start + OPUS_FRAME_BYTES))
      if (this.#pendingFrames.length < WS_PACKET_FRAMES) continue
      result.packets.push(Buffer.concat(this.#pendingFrames))
      this.#pendingFrames = []
    }
    return result
  }

  reset() {
    this.#pendingFrames = []
    this.#lastSequence = undefined
  }
}
