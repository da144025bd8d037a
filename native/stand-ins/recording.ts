/** Recorded speech, with what is said in it. `scripts/recording.mjs` makes both. */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { decompress, SAMPLE_RATE } from './adpcm.mjs'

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
    sound ??= read(path)
    return sound
  }
}

function read(path: string) {
  const file = createRequire(import.meta.url).resolve(`#stand-ins/${path}`)
  const samples = decompress(readFileSync(file))
  const sound = Buffer.alloc(samples.length * 2)
  for (const [index, sample] of samples.entries()) sound.writeInt16LE(sample, index * 2)
  return sound
}
