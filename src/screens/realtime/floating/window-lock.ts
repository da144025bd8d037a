import { ref, watch } from 'vue'
import { desktopBridge } from '../../foundation/bridge'

const LOCK_STORAGE_KEY = 'si_floating_lock'

function loadLockState() {
  try {
    return localStorage.getItem(LOCK_STORAGE_KEY) === 'true'
  } catch {
    return false
  }
}

/** A locked window keeps its size and shows no tools; it is still locked when it opens again. */
export function useWindowLock() {
  const isLocked = ref(loadLockState())

  watch(
    isLocked,
    locked => {
      desktopBridge?.si.setLocked(locked)
      try {
        localStorage.setItem(LOCK_STORAGE_KEY, JSON.stringify(locked))
      } catch (error) {
        console.warn('[si-floating] The lock is not kept:', error)
      }
    },
    { immediate: true },
  )

  return isLocked
}
