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
    lastVoiceAt = Date.now()
  }

  const ticking = useIntervalFn(
    () => {
      onSecond()
      if (Date.now() - lastVoiceAt >= AUTO_PAUSE_SILENCE_SEC * 1000) onSilence()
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

/** Such as 05:09, or 01:05:09 from one hour on. */
export function formatSeconds(seconds: number) {
  const whole = Math.max(0, Math.floor(seconds))
  const hours = Math.floor(whole / 3600)
  const parts = [Math.floor(whole / 60) % 60, whole % 60]
  if (hours > 0) parts.unshift(hours)
  return parts.map(part => `${part}`.padStart(2, '0')).join(':')
}
