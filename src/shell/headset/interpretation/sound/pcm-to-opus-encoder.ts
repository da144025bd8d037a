/** Turns a stream of samples into the Opus frames that the earbuds play. */
import type { OpusEncoder, OpusEncoderOptions } from './audio-codec'
import { OPUS_FRAME_BYTES } from './opus'

/**
 * Passed in from outside, so that the samples can be cut and filled up without the native module,
 * as the tests do.
 */
export type CreateOpusEncoder = (options: OpusEncoderOptions) => OpusEncoder

interface PcmToOpusProfile {
  sampleRate: number
  channels: number
  bitrate: number
  variableBitrate: boolean
  /**
   * For 16 kHz mono, 20 ms are 320 samples of 2 bytes, hence 640.
   */
  pcmFrameBytes: number
  opusFrameBytes: number
}

/** 20 ms of 16-bit samples a frame. */
export const GREETING_PCM_TO_OPUS_PROFILE: PcmToOpusProfile = {
  sampleRate: 16_000,
  channels: 1,
  bitrate: 16_000,
  variableBitrate: false,
  pcmFrameBytes: 640,
  opusFrameBytes: OPUS_FRAME_BYTES,
}

const BYTES_PER_SAMPLE = 2

export class PcmToOpusEncoder {
  #encoder: OpusEncoder
  /**
   * Samples that don't fill a frame yet; after each push this is shorter than `pcmFrameBytes`.
   */
  #pending: Uint8Array = new Uint8Array()

  constructor(
    private readonly profile: PcmToOpusProfile,
    private readonly createEncoder: CreateOpusEncoder,
  ) {
    // The profile is checked before the encoder is created, so a refused profile leaves no encoder
    // behind that would need closing.
    const { channels, pcmFrameBytes, opusFrameBytes } = profile
    const isWhole = pcmFrameBytes % (BYTES_PER_SAMPLE * channels) === 0
    if (!(channels > 0 && pcmFrameBytes > 0 && isWhole))
      throw new Error('PCM frame size must contain complete interleaved samples')
    if (opusFrameBytes <= 0) throw new Error('Opus frame size must be positive')
    this.#encoder = this.#create()
  }

  /** The frames that are complete now. */
  push(pcm: Uint8Array) {
    const { pcmFrameBytes } = this.profile
    // Joining copies the bytes, so the remainder kept below doesn't depend on the caller's buffer.
    // A push of 1000 bytes gives one frame and keeps 360; 280 more complete the next.
    const samples = Buffer.concat([this.#pending, pcm])
    const frames: Uint8Array[] = []
    let start = 0
    for (; start + pcmFrameBytes <= samples.length; start += pcmFrameBytes)
      frames.push(this.#encoder.encode(samples.subarray(start, start + pcmFrameBytes)))
    this.#pending = samples.subarray(start)
    return frames
  }

  /** The last frame, filled up with silence. */
  flush() {
    const { channels, pcmFrameBytes } = this.profile
    const rest = this.#pending
    if (rest.length === 0) return []
    // Pieces may be cut anywhere while the stream runs, even within a sample; only at its end does
    // an odd remainder count as an error.
    if (rest.length % (BYTES_PER_SAMPLE * channels) !== 0)
      throw new Error('PCM S16LE stream ended with an incomplete sample')
    // A new array is all zeros, which is silence in signed samples.
    const frame = new Uint8Array(pcmFrameBytes)
    frame.set(rest)
    this.#pending = new Uint8Array()
    return [this.#encoder.encode(frame)]
  }

  /**
   * A new encoder takes the place of the old, so nothing of the earlier stream carries over into
   * the next.
   */
  reset() {
    this.close()
    this.#encoder = this.#create()
  }

  close() {
    this.#pending = new Uint8Array()
    this.#encoder.close()
  }

  #create() {
    const { sampleRate, channels, bitrate, variableBitrate, opusFrameBytes } = this.profile
    return this.createEncoder({
      sampleRate,
      channels,
      bitrate,
      variableBitrate,
      expectedPacketBytes: opusFrameBytes,
    })
  }
}
