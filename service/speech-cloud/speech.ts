import { spawn } from 'node:child_process'
import { languageOf } from '../dictionary/languages'

export const SAMPLE_RATE = 16_000

export interface Speech {
  text: string
  language: string
  /** 1 is the usual speed. */
  speed: number
  voice: string
}

/** What espeak-ng calls a language where it differs from the code's first part. */
const voices: Record<string, string> = {
  zh: 'cmn-latn-pinyin',
  en: 'en-us',
  fr: 'fr-fr',
  fil: 'en-us',
}
const british = ['lucy', 'david']
const male = ['john', 'david', 'leo']
const WORDS_PER_MINUTE = 165

let isInstalled: Promise<boolean> | undefined

/** Whether the machine has a speech synthesiser; without one texts sound as a row of tones. */
export function hasSynthesiser() {
  isInstalled ??= run(['--version']).then(
    () => true,
    () => false,
  )
  return isInstalled
}

/** Samples as they are sent and kept. */
export const bytesOf = ({ buffer, byteOffset, byteLength }: Int16Array) =>
  Buffer.from(buffer, byteOffset, byteLength)

/** The text as sound, sentence by sentence: 16-bit mono samples at 16 kHz. */
export async function* speak(speech: Speech): AsyncGenerator<Int16Array> {
  const canSpeak = await hasSynthesiser()
  for (const { segment } of new Intl.Segmenter(undefined, { granularity: 'sentence' }).segment(
    speech.text,
  )) {
    if (!/[\p{L}\p{N}]/u.test(segment)) continue
    const sentence = { ...speech, text: segment }
    const spoken =
      canSpeak && isReadable(sentence)
        ? await synthesise(sentence).catch(() => undefined)
        : undefined
    yield spoken?.length ? spoken : tones(sentence)
  }
}

/** Of Japanese, espeak-ng reads the syllables only and calls every other sign by its kind. */
const isReadable = ({ text, language }: Speech) =>
  languageOf(language) !== 'ja' || !/\p{Script=Han}/u.test(text)

async function synthesise({ text, language, speed, voice }: Speech) {
  const code = languageOf(language)
  const isCantonese = language.startsWith('yue')
  const name = british.includes(voice) ? 'en-gb' : isCantonese ? 'yue' : (voices[code] ?? code)
  const variant = male.includes(voice) ? '+m3' : '+f3'
  const rate = `${Math.round(WORDS_PER_MINUTE * speed)}`
  const wave = await run(['-v', name + variant, '-s', rate, '--stdin', '--stdout'], text)
  return readWave(wave)
}

function run(options: string[], input = '') {
  return new Promise<Buffer>((resolve, reject) => {
    const program = spawn('espeak-ng', options, { stdio: ['pipe', 'pipe', 'ignore'] })
    const chunks: Buffer[] = []
    program.on('error', reject)
    program.stdout.on('data', chunk => chunks.push(chunk))
    program.on('close', code =>
      code === 0
        ? resolve(Buffer.concat(chunks))
        : reject(new Error(`espeak-ng ended with ${code}`)),
    )
    program.stdin.on('error', () => {})
    program.stdin.end(input)
  })
}

/** Reads a mono WAV file, whose lengths are unknown when it was written to a pipe. */
function readWave(wave: Buffer) {
  const data = wave.indexOf('data') + 8
  if (data < 44) throw new Error('No sound')
  const rate = wave.readUInt32LE(24)
  const samples = new Int16Array((wave.length - data) >> 1)
  for (let index = 0; index < samples.length; index++) {
    samples[index] = wave.readInt16LE(data + index * 2)
  }
  return resample(samples, rate)
}

/** Each new sample is the mean of the old ones that it covers, which also dampens what would alias. */
function resample(samples: Int16Array, rate: number) {
  const step = rate / SAMPLE_RATE
  const resampled = new Int16Array(Math.floor(samples.length / step))
  for (let index = 0; index < resampled.length; index++) {
    const from = index * step
    const to = Math.min(from + step, samples.length)
    let sum = 0
    for (let at = Math.floor(from); at < to; at++) {
      sum += samples[at]! * (Math.min(at + 1, to) - Math.max(at, from))
    }
    resampled[index] = sum / (to - from)
  }
  return resampled
}

const SYLLABLE = 0.16
const PAUSE = 0.08

/** A soft tone for each syllable, in the rhythm of the text. */
function tones({ text, speed }: Speech) {
  const words = text.match(/\p{Script=Han}|[\p{L}\p{N}]+/gu) ?? []
  const parts = words.map(word => {
    const syllables = Math.max(1, Math.round(word.length / 3))
    return { sound: (syllables * SYLLABLE) / speed, pause: PAUSE / speed }
  })
  const seconds = parts.reduce((sum, { sound, pause }) => sum + sound + pause, 0)
  const samples = new Int16Array(Math.ceil(seconds * SAMPLE_RATE))
  let start = 0
  for (const [place, { sound, pause }] of parts.entries()) {
    const length = Math.floor(sound * SAMPLE_RATE)
    const pitch = 330 + (place % 3) * 40
    for (let index = 0; index < length; index++) {
      const swell = Math.sin((Math.PI * index) / length)
      const wave = Math.sin((2 * Math.PI * pitch * index) / SAMPLE_RATE)
      samples[start + index] = 6000 * swell * wave
    }
    start += length + Math.floor(pause * SAMPLE_RATE)
  }
  return samples
}
