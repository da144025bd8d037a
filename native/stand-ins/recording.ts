/** Recorded speech, with what is said in it. `scripts/recording.mjs` makes both. */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { decodeSpeech, SAMPLE_RATE } from './opus.mjs'

export interface Sentence {
  /** Milliseconds from the start. */
  begin: number
  end: number
  text: string
  translation: string
  newSpeaker?: boolean
}

export const BYTES_PER_SECOND = SAMPLE_RATE * 2

/** Gives the function that reads a recording once: 16-bit mono samples at 16 kHz. */
export function recording(path: string) {
  let sound: Buffer | undefined
  return () => {
    sound ??= decodeSpeech(
      readFileSync(createRequire(import.meta.url).resolve(`#stand-ins/${path}`)),
    )
    return sound
  }
}
