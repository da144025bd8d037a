/** Stands in for the module that compresses sound for the earbuds, in development and tests. */
import { PACKET_BYTES, SAMPLE_RATE, SpeechEncoder } from './opus.mjs'

interface Options {
  sampleRate: number
  channels: number
  bitrate: number
  variableBitrate: boolean
  expectedPacketBytes: number
}

/** Knows only the sound that the earbuds play. */
export class OpusEncoder extends SpeechEncoder {
  constructor({ sampleRate, channels, variableBitrate, expectedPacketBytes }: Options) {
    const isKnown =
      sampleRate === SAMPLE_RATE &&
      channels === 1 &&
      !variableBitrate &&
      expectedPacketBytes === PACKET_BYTES
    if (!isKnown) throw new Error('Unsupported encoder options')
    super()
  }
}
