import { bytesOf, SAMPLE_RATE, speak } from '../speech-cloud/speech'
import { waveFile } from '../wave'
import { AI_INTERPRETATION, type RecordContent } from './library'
import { sentences } from './sample-texts'

const ENGLISH = 'en-US'
const LINES = 12
const PAUSE = 0.5 * SAMPLE_RATE

export interface Line {
  english: string
  chinese: string
}

/** What is said in the talk of this number. */
export const linesOf = (number: number, count = LINES): Line[] =>
  Array.from({ length: count }, (_, place) => {
    const [english = '', chinese = ''] = sentences[(number * 5 + place) % sentences.length] ?? []
    return { english, chinese }
  })

/** A line as a transcript holds it, heard in one of the two languages. */
export const translated = ({ english, chinese }: Line, isEnglish: boolean) =>
  isEnglish ? { srcText: english, targetText: chinese } : { srcText: chinese, targetText: english }

/**
 * A spoken recording with the captions that match it. With the earbuds two people talk, each in their
 * own language.
 */
export async function recordTalk(number: number, { srcLang, targetLang, type }: RecordContent) {
  const isDialogue = Number(type) === AI_INTERPRETATION
  const sound: Buffer[] = []
  let length = 0
  const add = (samples: Int16Array) => {
    sound.push(bytesOf(samples))
    length += samples.length
  }
  const results: { srcLang: string; targetLang: string; ps: object[] }[] = []
  for (const [place, line] of linesOf(number).entries()) {
    const isAnswer = isDialogue && place % 2 === 1
    const [language, other] = isAnswer ? [targetLang, srcLang] : [srcLang, targetLang]
    const texts = translated(line, language === ENGLISH)
    const bg = Math.round((length / SAMPLE_RATE) * 1000)
    const caption = { bg, ...texts, ...(isDialogue && { seq: isAnswer ? 1 : 0 }) }
    const last = results.at(-1)
    if (last?.srcLang === language) last.ps.push(caption)
    else results.push({ srcLang: language, targetLang: other, ps: [caption] })
    const speech = { text: texts.srcText, language, speed: 1, voice: isAnswer ? 'john' : '' }
    for await (const samples of speak(speech)) add(samples)
    add(new Int16Array(PAUSE))
  }
  return { file: waveFile(Buffer.concat(sound)), transResult: { res: results } }
}
