/*
 * Adds the time since the engine's last report to its translationElapsedMs, refreshed each second
 * while running.
 */
import { useIntervalFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import type { AiSimulSnapshot } from '@/shell/bridge/contract'
import { formatSeconds } from '../../foundation/format'

/** How long the session has translated: as the engine says, counted on until it says more. */
export function useElapsedTime(snapshot: () => AiSimulSnapshot) {
  const now = ref(performance.now())
  const anchor = ref(now.value)
  const tick = () => {
    now.value = performance.now()
  }
  const clock = useIntervalFn(tick, 1000, { immediate: false })

  watch(
    [() => snapshot().status, () => snapshot().translationElapsedMs],
    ([status]) => {
      // The clock stands still outside running, so now is refreshed before it becomes the anchor.
      tick()
      anchor.value = now.value
      if (status === 'running') clock.resume()
      else clock.pause()
    },
    { immediate: true },
  )

  return computed(() => {
    const { status, translationElapsedMs } = snapshot()
    // With 65000 ms reported and 2000 ms since, 67 seconds are formatted.
    const since = status === 'running' ? now.value - anchor.value : 0
    return formatSeconds((translationElapsedMs + since) / 1000)
  })
}
