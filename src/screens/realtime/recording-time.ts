/*
 * Turns a running state into a tick each second, which first reports the second and then checks
 * for silence. Entering that state restarts the silence measurement before the ticks resume, and
 * leaving it pauses them. The caller notes speech through noteVoiceActivity.
 */
import { useIntervalFn } from '@vueuse/core'
import { watch } from 'vue'

const AUTO_PAUSE_SILENCE_SEC = 300

interface Options {
  isRunning: () => boolean
  onSecond: () => void
  onSilence: () => void
}

/** Counts the seconds of a running interpretation, and notices when nobody has spoken for long. */
export function useRecordingTime({ isRunning, onSecond, onSilence }: Options) {
  let lastVoiceAt = 0

  const noteVoiceActivity = () => {
    lastVoiceAt = performance.now()
  }

  const ticking = useIntervalFn(
    () => {
      onSecond()
      // onSilence comes again with every further tick until the caller stops running or notes a
      // voice.
      if (performance.now() - lastVoiceAt >= AUTO_PAUSE_SILENCE_SEC * 1000) onSilence()
    },
    1000,
    { immediate: false },
  )

  watch(
    isRunning,
    running => {
      if (!running) return ticking.pause()
      noteVoiceActivity()
      ticking.resume()
    },
    { flush: 'sync' },
  )

  return { noteVoiceActivity }
}
