/*
 * Measures the start of the application and the cost of its bridge, each against the blank program
 * in `blank`. For the start, every round launches a new process and closes it again, with one
 * service shared by the application's rounds. For the bridge, both programs stay open and only the
 * calls inside their pages are timed. The blank options and `firstFrameOf` serve other benchmarks
 * too.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startService } from '../../service/server'
import { type LaunchOptions, launch } from '../app'
import type { Figure } from './figure'

export const blank = { main: join(import.meta.dirname, 'blank.cjs'), service: false } as const

/** When a window's first frame shows something, in milliseconds since 1970. */
export const firstFrameOf = (window: Page) =>
  window.evaluate(
    () =>
      new Promise<number>(resolve =>
        new PerformanceObserver(list => {
          for (const { name, startTime } of list.getEntries()) {
            // An entry's `startTime` counts from the page's own origin. With an origin of
            // 1,700,000,000,000 and a start of 180, the result is 1,700,000,000,180, which can be
            // compared with `Date.now()` in the test's process.
            if (name === 'first-contentful-paint') resolve(performance.timeOrigin + startTime)
          }
        }).observe({ type: 'paint', buffered: true }),
      ),
  )

/** Milliseconds from the start of the process to the first frame that shows something. */
async function firstFrame(page: string, options: LaunchOptions) {
  const start = Date.now()
  const app = await launch(options)
  const shown = await firstFrameOf(await app.window(page))
  await app.close()
  return shown - start
}

export const start: Figure = {
  name: "start to the main window's first frame, against a blank window",
  aim: 1.35,
  rounds: 11,
  async prepare() {
    const service = await startService({ port: 0 })
    // Reading the certificates takes part of every start.
    const env = { NODE_EXTRA_CA_CERTS: service.certificate.path }
    return {
      ours: () => firstFrame('main', { service, floatingBall: true }),
      // The blank program reads the same certificate file, so that this work counts on both sides.
      bare: () => firstFrame('blank', { ...blank, env }),
      end: () => service.close(),
    }
  },
}

/** Milliseconds for 1,000 messages, one after the other. */
const roundTrips = (page: Page, call: string) =>
  page.evaluate(async call => {
    // The call arrives as text and becomes a function once, outside the measured time.
    const send = new Function(`return ${call}`)
    const start = performance.now()
    // The clock runs in the page, so the way from the test to the page isn't counted. A result of
    // 250 means 0.25 ms for each request.
    for (let count = 0; count < 1000; count++) await send()
    return performance.now() - start
  }, call)

export const bridge: Figure = {
  name: "1,000 requests over the bridge, against the host's bare messages",
  aim: 1.3,
  rounds: 7,
  async prepare() {
    const [app, bare] = [await launch(), await launch(blank)]
    const [ourPage, barePage] = [await app.window('main'), await bare.window('blank')]
    return {
      ours: () => roundTrips(ourPage, 'desktopBridge.window.isMaximized()'),
      bare: () => roundTrips(barePage, 'echo(true)'),
      end: () => Promise.all([app.close(), bare.close()]),
    }
  },
}
