import { meetingSound, meetingTranscript } from '../../native/stand-ins/meeting'
import type { Sentence } from '../../native/stand-ins/recording'
import { glossSentences } from '../dictionary/gloss'
import { languageOf } from '../dictionary/languages'
import { type Ear, RecordingEar } from './ear'
import { speechNote, VoiceTimer } from './voice'

/** What the service says about a stretch of the sound: recognition ("iat") or translation ("its"). */
export interface Result {
  kind: 'iat' | 'its'
  text: string
  isFinal: boolean
  segmentStart: boolean
  /** Milliseconds of the record's sound. */
  begin: number
  end: number
}

export interface Languages {
  source: string
  target: string
}

/** What is being said at the moment. */
interface Utterance {
  sentence?: Sentence
  begin: number
  text: string
  translation: string
  /** How much of the sentence was told before this, and how much has been said by now. */
  from: number
  share: number
}

const meeting = { sound: meetingSound, transcript: meetingTranscript }

/**
 * Interprets the sound of one record. It understands a packaged recording, that of a meeting by
 * default, and what a test has told it; of other sound it says how long someone spoke.
 */
export class Interpreter {
  private heard = 0
  private current: Utterance | undefined
  private readonly voice = new VoiceTimer()

  /** `script` is what the test says, with times in the record's sound. */
  constructor(
    private readonly script?: readonly Sentence[],
    private readonly ear: Ear = new RecordingEar(meeting),
  ) {}

  async hear(sound: Buffer, languages: Languages): Promise<Result[]> {
    const duration = this.ear.durationOf(sound)
    this.heard += duration
    if (this.script) return this.follow(this.script, this.heard, duration, languages)
    const place = this.ear.find(sound)
    if (place !== undefined) return this.follow(this.ear.transcript, place, duration, languages)
    return this.measure(this.ear.samplesOf(sound), duration, languages)
  }

  /** No more sound comes for now: completes what was being said. */
  finish(languages: Languages): Result[] {
    const speech = this.voice.finish()
    if (speech) return this.note(speech.milliseconds, true, languages)
    return this.complete()
  }

  private async follow(
    script: readonly Sentence[],
    place: number,
    duration: number,
    languages: Languages,
  ) {
    const sentence = script.find(({ begin, end }) => place > begin && place <= end)
    const results = sentence === this.current?.sentence ? [] : this.complete(place)
    if (!sentence) return results

    const shareAt = (time: number) => (time - sentence.begin) / (sentence.end - sentence.begin)
    const share = shareAt(place)
    this.current ??= {
      sentence,
      begin: this.heard - duration,
      text: '',
      translation: await translationOf(sentence, languages),
      // After a cut the sound may begin anywhere in the sentence.
      from: Math.max(0, shareAt(place - duration)),
      share,
    }
    const { current } = this
    current.share = share
    const text = between(sentence.text, current.from, share)
    if (text === current.text) return results
    const isNew = current.text === ''
    current.text = text
    const translation = between(current.translation, current.from, share - 0.2)
    return [
      ...results,
      this.result('iat', text, false, isNew && sentence.newSpeaker),
      ...(translation ? [this.result('its', translation, false)] : []),
    ]
  }

  private measure(pcm: Buffer, duration: number, languages: Languages) {
    const speech = this.voice.hear(pcm, duration)
    return speech ? this.note(speech.milliseconds, speech.hasEnded, languages) : []
  }

  private note(milliseconds: number, hasEnded: boolean, { source, target }: Languages) {
    const isNew = !this.current
    this.current ??= {
      begin: this.heard - milliseconds,
      text: '',
      translation: '',
      from: 0,
      share: 1,
    }
    const text = speechNote(milliseconds, source)
    const translation = speechNote(milliseconds, target)
    if (text === this.current.text && !hasEnded) return []
    Object.assign(this.current, { text, translation })
    if (hasEnded) return this.complete()
    return [this.result('iat', text, false, isNew), this.result('its', translation, false)]
  }

  /** A sentence that the speech has passed is told whole, another one as far as it was said. */
  private complete(place = 0): Result[] {
    if (!this.current) return []
    const { sentence, from, share } = this.current
    const end = sentence && place > sentence.end ? 1 : share
    const text = sentence ? between(sentence.text, from, end) : this.current.text
    const translation = between(this.current.translation, from, end)
    const results = [this.result('iat', text, true), this.result('its', translation, true)]
    this.current = undefined
    return results
  }

  private result(kind: Result['kind'], text: string, isFinal: boolean, segmentStart = false) {
    return {
      kind,
      text: spaced(text),
      isFinal,
      segmentStart,
      begin: Math.max(0, Math.round(this.current?.begin ?? 0)),
      end: Math.round(this.heard),
    }
  }
}

/** The transcript has Chinese beside English; both serve whichever way the user speaks. */
async function translationOf({ text, translation }: Sentence, { target }: Languages) {
  if (['zh', 'en'].includes(languageOf(target))) return translation
  const english = /\p{Script=Han}/u.test(text) ? translation : text
  return (await glossSentences(english, 'en-US', target)).join('')
}

/** About this share of a text, up to the end of a word. */
function beginning(text: string, share: number) {
  const end = Math.max(0, Math.round(text.length * share))
  const rest = end === 0 ? '' : (/^[\p{Script=Latin}'.,!?]+/u.exec(text.slice(end))?.[0] ?? '')
  return text.slice(0, end) + rest
}

/** The part of a text that belongs to this part of the time. */
const between = (text: string, from: number, to: number) =>
  beginning(text, to).slice(beginning(text, from).length)

/** Results are joined as they come, so that languages with spaces bring theirs along. */
const spaced = (text: string) => (/[\p{Script=Han}。！？）]$/u.test(text) ? text : `${text} `)
