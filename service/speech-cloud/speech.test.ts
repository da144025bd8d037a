/*
 * Measures the tones that `speak` falls back to, with `PATH` emptied so that espeak-ng is not
 * found. That must happen before the first call, because the answer is remembered.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { SAMPLE_RATE, speak } from './speech'

const { PATH } = process.env
beforeAll(() => {
  process.env.PATH = ''
})
afterAll(() => {
  process.env.PATH = PATH
})

async function secondsOf(text: string, speed = 1) {
  let samples = 0
  for await (const sound of speak({ text, language: 'en-US', speed, voice: '' })) {
    expect(Math.max(...sound)).toBeGreaterThan(3000)
    samples += sound.length
  }
  return samples / SAMPLE_RATE
}

it('sounds as tones in the rhythm of the text where no synthesiser is installed', async () => {
  // Two words of two syllables each: 2 × (2 × 0.16 + 0.08) = 0.8 seconds.
  const short = await secondsOf('Hello there.')
  const long = await secondsOf('Hello there. This is a much longer text, which takes more time.')
  expect(short).toBeGreaterThan(0.4)
  expect(long).toBeGreaterThan(short * 4)
  expect(await secondsOf('Hello there.', 2)).toBeCloseTo(short / 2, 1)
  expect(await secondsOf('...')).toBe(0)
})
