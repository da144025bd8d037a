/** Below this mean level nobody speaks. */
const SPEECH_LEVEL = 250
/** Milliseconds of silence that end an utterance. */
const END_OF_SPEECH = 800
/** Shorter sounds are noise. */
const SHORTEST_SPEECH = 400

/** Hears that someone speaks, without understanding a word. */
export class VoiceTimer {
  private spoken = 0
  private silent = 0

  /** Milliseconds of speech so far, and whether it has just ended; nothing while nobody speaks. */
  hear(pcm: Buffer, duration: number) {
    const speaks = level(pcm) >= SPEECH_LEVEL
    if (speaks) this.spoken += this.silent + duration
    if (speaks || this.spoken === 0) this.silent = 0
    else this.silent += duration
    if (this.spoken === 0) return undefined
    return this.silent >= END_OF_SPEECH ? this.finish() : this.told(false)
  }

  finish() {
    const told = this.told(true)
    this.spoken = 0
    this.silent = 0
    return told
  }

  private told(hasEnded: boolean) {
    if (this.spoken < SHORTEST_SPEECH) return undefined
    return { milliseconds: this.spoken, hasEnded }
  }
}

function level(pcm: Buffer) {
  let sum = 0
  for (let at = 0; at < pcm.length; at += 2) sum += Math.abs(pcm.readInt16LE(at))
  return sum / Math.max(1, pcm.length / 2)
}

/** What the service can honestly say about speech that it doesn't understand. */
export function speechNote(milliseconds: number, language: string) {
  const seconds = Math.max(1, Math.round(milliseconds / 1000))
  if (/^(cmn|yue|zh)/.test(language)) return `（有人说了 ${seconds} 秒）`
  return `(Someone spoke for ${seconds} ${seconds === 1 ? 'second' : 'seconds'}.)`
}
