/*
 * Sends a short clip through an analyser to the speakers and, once per animation frame, turns the
 * newest samples into a number of lit bars. Each start first stops whatever went before and takes
 * a fresh turn, so a clip that was still loading for an older turn ends without a sound.
 */
import { onScopeDispose, ref } from 'vue'
import clip from '@/assets/instant-answer/test-audio.mp3'
import { useLatestOnly } from '../../foundation/latest-only'

export const totalBars = 13
const WINDOW = 512
/** The loudness that lights every bar. */
const FULL_SCALE = 0.22

/** How many bars a window of samples lights; 128 is silence. */
export function litBarsOf(samples: Uint8Array) {
  let sum = 0
  for (const sample of samples) sum += ((sample - 128) / 128) ** 2
  // Samples that swing between 114 and 142 give a root of 14/128, about 0.109; divided by 0.22
  // that is 0.497, and 0.497 × 13 rounds to 6 bars.
  const level = Math.min(1, Math.sqrt(sum / samples.length) / FULL_SCALE)
  return Math.round(level * totalBars)
}

/** Plays a clip through the default speakers and shows how loud it is. */
export function useAudioTest(onFailure: () => void) {
  const isPlaying = ref(false)
  const litBars = ref(0)
  const runs = useLatestOnly()
  let context: AudioContext | undefined
  let frame = 0

  /** Nothing sounds from here on, not even a clip that is still loading. */
  function stop() {
    runs.cancel()
    darken()
    context?.close().catch(() => {})
    context = undefined
    isPlaying.value = false
  }

  function darken() {
    cancelAnimationFrame(frame)
    litBars.value = 0
  }

  async function start() {
    stop()
    const run = runs.begin()
    isPlaying.value = true
    try {
      const own = new AudioContext()
      // The run keeps its own name for the context, since stop may clear the shared one while the
      // clip loads.
      context = own
      const response = await fetch(clip, { signal: run.signal })
      const buffer = await own.decodeAudioData(await response.arrayBuffer())
      if (!run.isLatest) return
      const source = new AudioBufferSourceNode(own, { buffer })
      const analyser = new AnalyserNode(own, { fftSize: WINDOW, smoothingTimeConstant: 0.6 })
      source.connect(analyser).connect(own.destination)
      source.onended = () => {
        if (!run.isLatest) return
        darken()
        isPlaying.value = false
      }
      source.start()
      showLevel(analyser)
    } catch (error) {
      // Stopping closes the context under a run that is still loading; an error that follows from
      // that is not reported.
      if (!run.isLatest) return
      console.error('[Tazu] The test sound does not play:', error)
      stop()
      onFailure()
    }
  }

  function showLevel(analyser: AnalyserNode) {
    const samples = new Uint8Array(WINDOW)
    const measure = () => {
      analyser.getByteTimeDomainData(samples)
      litBars.value = litBarsOf(samples)
      frame = requestAnimationFrame(measure)
    }
    measure()
  }

  onScopeDispose(stop)
  return { isPlaying, litBars, start, stop }
}
