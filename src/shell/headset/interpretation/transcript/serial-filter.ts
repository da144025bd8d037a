import type { AiSimulTranscriptUpdate } from '../route/route-reply'

/** Throws away results of one stream that come late or twice. */
export class SerialFilter {
  #latest: number | undefined
  #latestSignature = ''
  #highest = Number.NEGATIVE_INFINITY
  #highestFinal = Number.NEGATIVE_INFINITY

  accept(update: AiSimulTranscriptUpdate) {
    const { textSerial: serial, final, segmentStart, segmentSerial } = update
    if (serial === undefined) return true
    const isBoundary = segmentStart && segmentSerial !== undefined
    const isStale = serial < (final ? this.#highestFinal : this.#highest)
    if (serial !== 0 && !isBoundary && isStale) return false

    const signature = signatureOf(update)
    if (serial === this.#latest && signature === this.#latestSignature) return false
    this.#latest = serial
    this.#latestSignature = signature
    if (serial === 0) return true
    this.#highest = Math.max(this.#highest, serial)
    if (final) this.#highestFinal = Math.max(this.#highestFinal, serial)
    return true
  }

  reset() {
    this.#latest = undefined
    this.#latestSignature = ''
    this.#highest = Number.NEGATIVE_INFINITY
    this.#highestFinal = Number.NEGATIVE_INFINITY
  }
}

const signatureOf = (update: AiSimulTranscriptUpdate) => {
  const { text, final, segmentStart, segmentSerial, beginMs, endMs } = update
  return JSON.stringify([text, final, segmentStart, segmentSerial, beginMs, endMs])
}
