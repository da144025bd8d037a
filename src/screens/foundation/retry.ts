const FIRST_WAIT = 5_000
const LONGEST_WAIT = 60_000

/**
 * Repeats an attempt until it answers true: at once when the network comes back, otherwise after
 * ever longer waits. Gives the function that ends it.
 */
export function retryUntilDone(attempt: () => Promise<boolean>) {
  let wait = FIRST_WAIT
  let timer = setTimeout(run, wait)
  let isRunning = false
  let hasEnded = false

  async function run() {
    if (isRunning) return
    isRunning = true
    clearTimeout(timer)
    const isDone = await attempt()
    isRunning = false
    if (hasEnded) return
    if (isDone) return stop()
    wait = Math.min(wait * 2, LONGEST_WAIT)
    timer = setTimeout(run, wait)
  }

  function stop() {
    hasEnded = true
    clearTimeout(timer)
    removeEventListener('online', run)
  }

  addEventListener('online', run)
  return stop
}
