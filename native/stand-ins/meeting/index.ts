/** The recording of a short meeting, with what is said in it. `scripts/meeting.mjs` makes both. */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { decompress, SAMPLE_RATE } from './adpcm.mjs'
import transcript from './transcript.json'

export interface Sentence {
  /** Milliseconds from the start. */
  begin: number
  end: number
  text: string
  translation: string
  newSpeaker?: boolean
}

export const meetingTranscript: readonly Sentence[] = transcript

let sound: Buffer | undefined

/** 16-bit mono samples at 16 kHz. */
export function meetingSound() {
  if (sound) return sound
  const file = createRequire(import.meta.url).resolve('#meeting/meeting.wav')
  const samples = decompress(readFileSync(file))
  sound = Buffer.alloc(samples.length * 2)
  for (const [index, sample] of samples.entries()) sound.writeInt16LE(sample, index * 2)
  return sound
}

export const BYTES_PER_SECOND = SAMPLE_RATE * 2
