const RELEASE_DELAY = 500

/**
 * Actions that share one lock: while one runs, and for a moment after it, further clicks do nothing.
 */
export function useActionLock() {
  let isLocked = false

  return (action: () => unknown) => async () => {
    if (isLocked) return
    isLocked = true
    try {
      await action()
    } finally {
      setTimeout(() => {
        isLocked = false
      }, RELEASE_DELAY)
    }
  }
}
