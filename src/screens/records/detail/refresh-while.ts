import { useIntervalFn } from '@vueuse/core'
import { watch } from 'vue'

/** Repeats something for as long as it is wanted. */
export function refreshWhile(isWanted: () => boolean, period: number, refresh: () => void) {
  const timer = useIntervalFn(refresh, period, { immediate: false })
  watch(isWanted, wanted => (wanted ? timer.resume() : timer.pause()), { immediate: true })
}
