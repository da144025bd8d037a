import { ref, watch } from 'vue'
import { useDesktopBridge } from '../../foundation/bridge'
import { store } from '../../foundation/storage'

const LOCK_STORAGE_KEY = 'si_floating_lock'

const loadLockState = () => localStorage.getItem(LOCK_STORAGE_KEY) === 'true'

/** A locked window keeps its size and shows no tools; it is still locked when it opens again. */
export function useWindowLock() {
  const { si } = useDesktopBridge()
  const isLocked = ref(loadLockState())

  watch(
    isLocked,
    locked => {
      si.setLocked(locked)
      store(LOCK_STORAGE_KEY, `${locked}`)
    },
    { immediate: true },
  )

  return isLocked
}
