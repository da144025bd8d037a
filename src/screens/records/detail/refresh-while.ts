import { onScopeDispose, watch } from 'vue'

/** Repeats something for as long as it is wanted. */
export function refreshWhile(isWanted: () => boolean, period: number, refresh: () => void) {
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)
  watch(
    isWanted,
    wanted => {
      stop()
      if (wanted) timer = setInterval(refresh, period)
    },
    { immediate: true },
  )
  onScopeDispose(stop)
}
