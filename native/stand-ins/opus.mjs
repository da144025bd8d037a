/** Speech as the earbuds send and play it: packets of 40 bytes for 20 ms of 16-bit mono sound at 16 kHz. */
import OpusScript from 'opusscript'

export const SAMPLE_RATE = 16_000
export const PACKET_BYTES = 40
export const PACKET_MILLISECONDS = 20
export const SAMPLES_PER_PACKET = (SAMPLE_RATE * PACKET_MILLISECONDS) / 1000

const BIT_RATE = (PACKET_BYTES * 8 * 1000) / PACKET_MILLISECONDS
const SET_BIT_RATE = 4002
const SET_VARIABLE_BIT_RATE = 4006

/** A packet of silence. */
export const SILENCE = Buffer.alloc(PACKET_BYTES)
SILENCE.set(Buffer.from('4b411e06e379c512f7bc', 'hex'))

export class SpeechEncoder {
  constructor() {
    this.codec = new OpusScript(SAMPLE_RATE, 1, OpusScript.Application.VOIP)
    this.codec.encoderCTL(SET_BIT_RATE, BIT_RATE)
    this.codec.encoderCTL(SET_VARIABLE_BIT_RATE, 0)
  }

  /** @param {Uint8Array} pcm one packet's samples */
  encode(pcm) {
    // The codec's memory moves with every call.
    return Buffer.from(this.codec.encode(Buffer.from(pcm), SAMPLES_PER_PACKET))
  }

  close() {
    this.codec.delete()
  }
}

/** @param {Uint8Array} packets */
export function decodeSpeech(packets) {
  const codec = new OpusScript(SAMPLE_RATE, 1, OpusScript.Application.VOIP)
  const sound = []
  for (let start = 0; start < packets.length; start += PACKET_BYTES) {
    const packet = Buffer.from(packets.subarray(start, start + PACKET_BYTES))
    sound.push(Buffer.from(codec.decode(packet)))
  }
  codec.delete()
  return Buffer.concat(sound)
}

/**
 * The last packet is filled up with silence.
 * @param {Uint8Array} pcm
 */
export function encodeSpeech(pcm) {
  const encoder = new SpeechEncoder()
  const bytes = SAMPLES_PER_PACKET * 2
  const packets = []
  for (let start = 0; start < pcm.length; start += bytes) {
    const samples = Buffer.alloc(bytes)
    samples.set(pcm.subarray(start, start + bytes))
    packets.push(encoder.encode(samples))
  }
  encoder.close()
  return Buffer.concat(packets)
}
