/*
 * Answers translation and detection requests. For a translation the parameters are checked, the
 * source language is settled, and the text is glossed sentence by sentence. The sentences then
 * become frames in the manner of the large or the normal model, and `paced` adds the pauses.
 * Refusals are thrown before the first frame is yielded, so a refused request gets no part of a
 * translation.
 */
import { chineseDictionary } from '../dictionary/cedict'
import { detectLanguage } from '../dictionary/detect'
import { glossSentences } from '../dictionary/gloss'
import { boolean, type Fields, optionalText, record, text, texts } from '../fields'
import { INVALID, Refusal } from '../reply'
import { isLanguage, relationOf } from './catalogue'
import { UNSUPPORTED } from './envelope'
import { type Platform, type Reply, serveRequests } from './requests'
import { styled } from './styles'

const AUTOMATIC = 'lang-Auto'
const LONGEST_STYLE = 500

/** Milliseconds until the first frame, and for all others together at most. */
const THINKING = { large: 300, normal: 100 }
const WRITING = 2500
const FRAME = 60

interface TranslateParam {
  source: string
  target: string
  usellm: boolean
  style: string
}

export function registerTranslation(speechCloud: Platform) {
  serveRequests(speechCloud, 'textTrans', {
    type: 'its',
    success: 'Success',
    // Starts loading the dictionary early. The empty `catch` keeps a failure here from becoming an
    // unhandled rejection.
    prepare() {
      // What is wrong with the dictionary is told when a text needs it.
      chineseDictionary().catch(() => {})
    },
    async *answer({ t, param }, steer) {
      const { source, target, usellm, style } = readParam(param)
      const isAutomatic = source === AUTOMATIC
      const languages = steer.languages ?? (isAutomatic ? await detected(t) : [])
      // Where nothing is detected the text is treated as English, though `recoglangs` stays empty.
      const from = isAutomatic ? (languages[0] ?? 'en-US') : source
      const relation = relationOf(from, target)
      // Equal languages need no relation, and languages ordered by a test may be made up.
      if (!relation && from !== target && !steer.languages) {
        throw new Refusal(UNSUPPORTED, `${from} can not be translated into ${target}`)
      }
      // Without a relation marked for it, the normal model answers, and the style has no effect.
      const isLarge = usellm && relation?.spl === '1'
      const sentences = await glossSentences(t, from, target)
      const results = isLarge
        ? segmentFrames(sentences.map(sentence => styled(sentence, style)))
        : wholeFrames(sentences)
      const common = {
        usellm: steer.usellm ?? isLarge,
        ...(isAutomatic && { recoglangs: languages }),
      }
      yield* paced(results, common, isLarge ? THINKING.large : THINKING.normal)
    },
  })
}

export function registerDetection(speechCloud: Platform) {
  serveRequests(speechCloud, 'langDetect', {
    type: 'langrecog',
    success: 'Success',
    async *answer({ t }, steer) {
      yield { header: { recoglangs: steer.languages ?? (await detected(t)) }, pause: FRAME }
    },
  })
}

/**
 * A list, because that is the form of `recoglangs`; it is empty if no language is found.
 */
async function detected(text: string) {
  const language = await detectLanguage(text)
  return language ? [language] : []
}

function readParam(param: Fields): TranslateParam {
  for (const name of ['savetransrecord', 'rwflag']) boolean(param, name)
  optionalText(record(param, 'extparam'), 'enterpriseId')
  // The source comes as a list that must hold exactly one code.
  const [source, ...others] = texts(param, 'source')
  if (!source || others.length > 0) throw new Refusal(INVALID, 'source must hold one language')
  const target = text(param, 'target')
  for (const code of [source, target]) {
    if (code !== AUTOMATIC && !isLanguage(code)) throw new Refusal(UNSUPPORTED, `"${code}"?`)
  }
  const style = optionalText(param, 'styleInstruction')
  // A style that is left out is fine, but an empty one is refused.
  if (style === '' || (style && style.length > LONGEST_STYLE)) {
    throw new Refusal(
      INVALID,
      `styleInstruction has 1 to ${LONGEST_STYLE} characters, or is left out`,
    )
  }
  const usellm = boolean(record(param, 'llmparam'), 'usellm')
  return { source, target, usellm, style: style ?? '' }
}

/** The large model tells one segment after the other, each again and again until `pgs` ends it. */
function segmentFrames(segments: string[]): Fields[] {
  return segments.flatMap((segment, place) => {
    const steps = growing(segment)
    // Clients take the very first frame for an unfinished one, whatever it says.
    if (place === 0 && steps.length === 1) steps.unshift(segment)
    // `pgs` is the text "true" or "false", not a boolean, and is "true" only on a segment's last
    // step.
    return steps.map((r, step) => ({ r, pgs: `${step === steps.length - 1}` }))
  })
}

/** The normal model tells all that it has so far in each frame. */
function wholeFrames(segments: string[]): Fields[] {
  let before = ''
  return segments.map(segment => {
    before += segment
    return { r: before, pgs: 'false' }
  })
}

/** The beginnings of a text, a few words longer each time. */
function growing(text: string) {
  const words = [...new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)]
  // Spaces and punctuation count as pieces, and a cut falls before every sixth. "The weather is
  // very good today." has 12 pieces and gives "The weather is", "The weather is very good today"
  // and the whole.
  const ends = words.filter((_, place) => place % 6 === 5).map(({ index }) => index)
  return [...ends.map(end => text.slice(0, end)), text]
}

function* paced(results: Fields[], common: Fields, thinking: number): Generator<Reply> {
  // Up to 41 frames keep the pace of 60 ms; 100 frames come every 25 ms, so that long texts don't
  // take longer. Without results nothing is yielded.
  const pause = Math.min(FRAME, WRITING / results.length)
  for (const [place, result] of results.entries()) {
    yield { header: { ...common, ...result }, pause: place === 0 ? thinking : pause }
  }
}
