// Makes the two voices of a short conversation, for development and tests, from its text. Needs the
// speech synthesiser espeak-ng; run it after changing native/stand-ins/conversation/script.json.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import {
  encodeSpeech,
  PACKET_BYTES,
  PACKET_MILLISECONDS,
  SAMPLE_RATE,
} from '../native/stand-ins/opus.mjs'

const START = 2000
const PAUSE = 700
/** The synthesiser begins and ends with nearly no sound. */
const QUIET = 200

const folder = new URL('../native/stand-ins/conversation/', import.meta.url)
const { speakers, sentences } = JSON.parse(readFileSync(new URL('script.json', folder), 'utf8'))

/**
 * The pauses exist in the times alone: speech.opus holds the sentences back to back, so a
 * sentence's place in it follows from the lengths of those before it.
 */
let now = START
const speech = []
/**
 * `spoken` replaces the text for the synthesiser only; the transcript keeps `text`.
 */
const transcript = sentences.map(({ side, text, spoken = text, translation }) => {
  const { voice, language } = speakers[side]
  const wave = execFileSync('espeak-ng', ['-v', voice, '-s', '165', '--stdout', spoken], {
    maxBuffer: 2 ** 24,
  })
  const packets = encodeSpeech(trimmed(resampled(wave)))
  speech.push(packets)
  const begin = now
  // Counted in whole packets, including the silence that fills the last one: 6000 bytes are 150
  // packets or 3000 ms, so a sentence begun at 2000 ends at 5000 and the next begins at 5700.
  const end = begin + (packets.length / PACKET_BYTES) * PACKET_MILLISECONDS
  now = end + PAUSE
  return { side, language, begin, end, text, translation }
})

writeFileSync(new URL('transcript.json', folder), `${JSON.stringify(transcript, null, 2)}\n`)
writeFileSync(new URL('speech.opus', folder), Buffer.concat(speech))
// The total includes the pause after the last sentence.
console.log(`${now / 1000} seconds, ${transcript.length} sentences`)

function resampled(wave) {
  // A WAV file with the plain 44-byte header has its sample rate at byte 24.
  const rate = wave.readUInt32LE(24)
  const data = wave.subarray(44)
  // The neighbour of the last sample would lie past the end, so the last one is repeated.
  const at = place => data.readInt16LE(Math.min(place * 2, data.length - 2))
  const length = Math.floor((data.length / 2) * (SAMPLE_RATE / rate))
  return Int16Array.from({ length }, (_, n) => {
    // From 22050 Hz, sample 1 lies at place 1.378: 62 % of sample 1 and 38 % of sample 2.
    const place = (n * rate) / SAMPLE_RATE
    const whole = Math.floor(place)
    return at(whole) + (at(whole + 1) - at(whole)) * (place - whole)
  })
}

function trimmed(samples) {
  const isLoud = sample => Math.abs(sample) > QUIET
  // `slice` copies, so the buffer holds just these samples; a `subarray` would bring the quiet
  // ends back.
  const sound = samples.slice(samples.findIndex(isLoud), samples.findLastIndex(isLoud) + 1)
  return new Uint8Array(sound.buffer)
}
