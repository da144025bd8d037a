import type { Page } from 'playwright-core'

/** The longest time between two frames of a page while something happens in it, in milliseconds. */
export async function longestFrame(page: Page, happen: () => Promise<unknown>) {
  const watch = await page.evaluateHandle(() => {
    const watch = { longest: 0, isOver: false }
    let last = performance.now()
    requestAnimationFrame(function next() {
      const now = performance.now()
      watch.longest = Math.max(watch.longest, now - last)
      last = now
      if (!watch.isOver) requestAnimationFrame(next)
    })
    return watch
  })
  await happen()
  return watch.evaluate(watch => {
    watch.isOver = true
    return watch.longest
  })
}

/** Milliseconds that a page's main thread works while something happens in it, however busy the machine is. */
export async function workOf(page: Page, happen: () => Promise<unknown>) {
  const debug = await page.context().newCDPSession(page)
  await debug.send('Performance.enable', { timeDomain: 'threadTicks' })
  const time = async () => {
    const { metrics } = await debug.send('Performance.getMetrics')
    return 1000 * metrics.find(({ name }) => name === 'ThreadTime')!.value
  }
  const before = await time()
  await happen()
  const work = (await time()) - before
  await debug.detach()
  return work
}
