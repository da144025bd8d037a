/** The native module that turns sound into what the earbuds play. */
import { loadNativeModule } from '../../../native-modules'

export interface OpusEncoderOptions {
  sampleRate: number
  channels: number
  bitrate: number
  variableBitrate: boolean
  expectedPacketBytes: number
}

export interface OpusEncoder {
  /** One frame of 16-bit samples gives one packet. */
  encode(pcm: Uint8Array): Uint8Array
  close(): void
}

interface AudioCodec {
  OpusEncoder: new (options: OpusEncoderOptions) => OpusEncoder
}

export function createNativeOpusEncoder(options: OpusEncoderOptions) {
  const { OpusEncoder } = loadNativeModule<AudioCodec>('audio-codec')
  return new OpusEncoder(options)
}
