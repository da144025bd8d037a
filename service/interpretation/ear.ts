import { BYTES_PER_SECOND, type Sentence } from '../../native/stand-ins/recording'
import { RecordingFinder } from './recording-finder'

/** Knows one piece of speech when it hears it, in the form in which its sound comes. */
export interface Ear {
  readonly transcript: readonly Sentence[]
  /** The moment of the speech at which the sound ends; absent for anything else. */
  find(sound: Buffer): number | undefined
  /** In milliseconds. */
  durationOf(sound: Buffer): number
  /** The sound as 16-bit samples at 16 kHz. */
  samplesOf(sound: Buffer): Buffer
}

/** Packaged speech that the service understands. */
interface KnownSpeech {
  sound: () => Buffer
  transcript: readonly Sentence[]
}

export class RecordingEar implements Ear {
  readonly transcript: readonly Sentence[]
  private readonly finder: RecordingFinder

  constructor({ sound, transcript }: KnownSpeech) {
    this.transcript = transcript
    this.finder = new RecordingFinder(sound)
  }

  find(sound: Buffer) {
    return this.finder.find(sound)
  }

  durationOf(sound: Buffer) {
    return (sound.length / BYTES_PER_SECOND) * 1000
  }

  samplesOf(sound: Buffer) {
    return sound
  }
}
