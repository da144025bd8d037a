export interface PcmPlayerOptions {
  sampleRate: number
  /** Everything that was handed over has sounded. */
  onIdle: () => void
}

/** Plays sound that arrives in pieces, one after the other without a gap. */
export class PcmPlayer {
  private context: AudioContext | undefined
  private readonly sounding = new Set<AudioBufferSourceNode>()
  /** When the last piece will have ended, in the context's time. */
  private endsAt = 0

  constructor(private readonly options: PcmPlayerOptions) {}

  /** The window's one audio output of this player. A click may resume it; sound without one is refused. */
  getContext() {
    this.context ??= new AudioContext()
    return this.context
  }

  get isPlaying() {
    return this.sounding.size > 0
  }

  play(samples: Float32Array<ArrayBuffer>) {
    if (samples.length === 0) return
    const context = this.getContext()
    void context.resume()
    const buffer = context.createBuffer(1, samples.length, this.options.sampleRate)
    buffer.copyToChannel(samples, 0)
    const source = context.createBufferSource()
    source.buffer = buffer
    source.connect(context.destination)

    const startsAt = Math.max(context.currentTime, this.endsAt)
    this.endsAt = startsAt + buffer.duration
    this.sounding.add(source)
    source.onended = () => {
      this.sounding.delete(source)
      if (this.isPlaying) return
      void context.suspend()
      this.options.onIdle()
    }
    source.start(startsAt)
  }

  /** Silent at once; `onIdle` is not called. */
  stop() {
    for (const source of this.sounding) {
      source.onended = null
      source.disconnect()
      source.stop()
    }
    this.sounding.clear()
    this.endsAt = 0
    void this.context?.suspend()
  }
}

/** Signed 16-bit little-endian samples as the numbers from -1 to 1 that Web Audio plays. */
export function toFloatSamples(pcm: Uint8Array) {
  const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength)
  const samples = new Float32Array(pcm.byteLength >> 1)
  for (let i = 0; i < samples.length; i++) {
    const sample = view.getInt16(i * 2, true)
    samples[i] = sample / (sample < 0 ? 32768 : 32767)
  }
  return samples
}
