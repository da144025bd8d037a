import { conversation, type Place, placeOf } from '../../native/stand-ins/conversation'
import { decodeSpeech, PACKET_BYTES, PACKET_MILLISECONDS } from '../../native/stand-ins/opus.mjs'
import type { Sentence } from '../../native/stand-ins/recording'
import type { Ear } from '../interpretation/ear'

const sentencesOf = (side: Place['side']): Sentence[] =>
  conversation.filter(one => one.side === side).map(one => ({ ...one, newSpeaker: true }))

/** Long enough for the end of a sentence, and too short for the next one. */
const LONGEST_SILENCE = 2000

/** Hears one side of the packaged conversation, as the headset compresses it. */
export class HeadsetEar implements Ear {
  transcript: readonly Sentence[] = []
  private side: Place['side'] | undefined
  private place: number | undefined
  private silence = 0

  find(sound: Buffer) {
    for (const packet of packetsOf(sound)) {
      const found = placeOf(packet)
      if (found && found.side !== this.side) {
        this.side = found.side
        this.transcript = sentencesOf(found.side)
      }
      // Silent packets are alike, so they count from the last that was known.
      this.silence = found ? 0 : this.silence + PACKET_MILLISECONDS
      const start = found?.moment ?? this.place
      const isLost = start === undefined || this.silence > LONGEST_SILENCE
      this.place = isLost ? undefined : start + PACKET_MILLISECONDS
    }
    return this.place
  }

  durationOf(sound: Buffer) {
    return (sound.length / PACKET_BYTES) * PACKET_MILLISECONDS
  }

  samplesOf(sound: Buffer) {
    return decodeSpeech(sound)
  }
}

function packetsOf(sound: Buffer) {
  return Array.from({ length: sound.length / PACKET_BYTES }, (_, place) =>
    sound.subarray(place * PACKET_BYTES, (place + 1) * PACKET_BYTES),
  )
}
