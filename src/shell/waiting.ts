const POLL_INTERVAL = 50

export const wait = (milliseconds: number) =>
  new Promise<void>(resolve => setTimeout(resolve, milliseconds))

/** Settles when the work has settled, whatever came of it, or when the time is over. */
export async function waitAtMost(milliseconds: number, work: Promise<unknown>) {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise(resolve => {
    timer = setTimeout(resolve, Math.max(0, milliseconds))
  })
  await Promise.race([work.catch(() => {}), limit])
  clearTimeout(timer)
}

/** Looks again and again until it is so, or the time is over; answers which of the two it was. */
export async function until(isSo: () => boolean, milliseconds = Number.POSITIVE_INFINITY) {
  const end = performance.now() + milliseconds
  while (!isSo()) {
    const left = end - performance.now()
    if (left <= 0) return false
    await wait(Math.min(POLL_INTERVAL, left))
  }
  return true
}

/** In milliseconds; grows with every retry, so that a device that refuses holds up little else. */
export const retryDelay = (retries: number) => Math.min(1000 * 2 ** retries, 60_000)
