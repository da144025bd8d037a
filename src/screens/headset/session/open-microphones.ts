import { refDebounced } from '@vueuse/core'
import { computed } from 'vue'
import { useHeadsetStore } from '../earbuds/headset-store'
import { useAiSimulSessionStore } from './session-store'

/** Earbuds close their microphones a moment after the session rests. */
const GRACE = 2000

/** Whether the earbuds go on listening though nothing is interpreted; the shell tries to stop them. */
export function useOpenMicrophones() {
  const headset = useHeadsetStore()
  const session = useAiSimulSessionStore()
  const areOpen = computed(
    () => headset.recorder.state === 'recording' && (session.isPaused || !session.isActive),
  )
  return refDebounced(areOpen, GRACE)
}
