// Makes a recording of speech for development and tests from its text, such as
// native/stand-ins/meeting/script.json: `node scripts/recording.mjs meeting`. Needs the speech
// synthesiser flite.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { encodeSpeech, SAMPLE_RATE } from '../native/stand-ins/opus.mjs'

/**
 * In seconds: the silence after a sentence within a line, and after a line's last sentence unless
 * the line sets its own pause.
 */
const PAUSE = { sentence: 0.35, speaker: 0.9 }
const [name] = process.argv.slice(2)
const folder = new URL(`../native/stand-ins/${name}/`, import.meta.url)
const lines = JSON.parse(readFileSync(new URL('script.json', folder), 'utf8'))

const scratch = mkdtempSync(join(tmpdir(), 'recording-'))
const samples = Array(0.5 * SAMPLE_RATE).fill(0)
const transcript = []
/**
 * The clock is the number of samples so far, so times in the transcript can't drift from the
 * sound. At 16,000 samples a second, 24,000 samples are 1500 milliseconds.
 */
const now = () => Math.round((samples.length / SAMPLE_RATE) * 1000)

for (const { voice, sentences, pause: speakerPause = PAUSE.speaker } of lines) {
  for (const [place, [text, translation]] of sentences.entries()) {
    const file = join(scratch, 'sentence.wav')
    execFileSync('flite', ['-voice', voice, '-t', text, '-o', file])
    // Begin and end are read around the speech alone, and the pause is added afterwards. The first
    // sentence begins at 500, after the opening silence.
    const begin = now()
    for (const sample of samplesOf(readFileSync(file))) samples.push(sample)
    transcript.push({
      begin,
      end: now(),
      text,
      translation,
      ...(place === 0 && { newSpeaker: true }),
    })
    const isLast = place === sentences.length - 1
    const pause = (isLast ? speakerPause : PAUSE.sentence) * SAMPLE_RATE
    for (let n = 0; n < pause; n++) samples.push(0)
  }
}
rmSync(scratch, { recursive: true })

writeFileSync(new URL('transcript.json', folder), `${JSON.stringify(transcript, null, 2)}\n`)
const speech = encodeSpeech(new Uint8Array(Int16Array.from(samples).buffer))
writeFileSync(new URL('speech.opus', folder), speech)
console.log(`${now() / 1000} seconds, ${transcript.length} sentences`)

function samplesOf(wave) {
  // Skips the 44 bytes that head a plain WAV file and reads the rest as 16-bit samples. Nothing is
  // resampled, so the voice must speak at SAMPLE_RATE.
  const data = wave.subarray(44)
  return Int16Array.from({ length: data.length >> 1 }, (_, n) => data.readInt16LE(n * 2))
}
