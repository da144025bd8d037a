/*
 * Measures how captions reach the screen, in two figures. The first times one caption from the
 * service's sending until it is drawn, in the application and in a bare window that only shows it,
 * each with a service of its own. The second compares the longest frame of one page while captions
 * grow after many paragraphs and after few; it writes to the page's store directly, without the
 * service. Both first bring the application to a running interpretation through `interpret`.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { type Service, startService } from '../../service/server'
import { type App, launch } from '../app'
import { signIn, store } from '../page-stores'
import { type Figure, median } from './figure'
import { longestFrame } from './frames'

const PATH = '/interpretation'

/** Starts an interpretation as the user does, and gives the window with its captions. */
async function interpret(app: App) {
  // An empty list before the start, so that the captions are those that the figure itself sends.
  app.service.interpretation.say([])
  const page = await app.window('main')
  await signIn(app, page, '13800000001')
  await page.evaluate(() => {
    location.hash = '/simultaneous-interpretation'
  })
  await page.getByRole('button', { name: 'Start', exact: true }).click()
  return app.window('floating-subtitle')
}

const say = (service: Service, text: string) =>
  service.control.interpretation.tell({
    t: 'iat',
    r: text,
    pgs: 'false',
    segmentstart: false,
    iatresulttime: [0, 1000],
  })

/** Milliseconds from the moment that the service sends a caption until it is on the page's screen. */
async function timeToScreen(page: Page, service: Service, text: string) {
  const watch = await page.evaluateHandle(text => {
    const shown = new Promise<number>(resolve => {
      const observer = new MutationObserver(() => {
        // Other changes of the page are passed over. The texts are numbered and end in a full
        // stop, so "Caption 1." is not found in "Caption 11.".
        if (!document.body.textContent?.includes(text)) return
        observer.disconnect()
        // A frame's callback runs before that frame is painted; the timeout set within it runs
        // afterwards, so the time includes the drawing.
        requestAnimationFrame(() =>
          setTimeout(() => resolve(performance.timeOrigin + performance.now())),
        )
      })
      observer.observe(document.body, { characterData: true, childList: true, subtree: true })
    })
    // Wrapped in an object, because `evaluateHandle` waits for a promise that is returned bare,
    // and this one resolves only after the caption is sent below.
    return { shown }
  }, text)
  // Captions come at any moment between two frames of the screen, with time to settle between them.
  await new Promise(resolve => setTimeout(resolve, 120 + Math.random() * 17))
  // Page and test run in different processes, whose `performance.now()` count from different
  // starts; adding `timeOrigin` makes the two times comparable.
  const sentAt = performance.timeOrigin + performance.now()
  say(service, text)
  return (await watch.evaluate(({ shown }) => shown)) - sentAt
}

/** What `captions-preload.cjs` gives its page. */
declare const captions: {
  listen(address: string): void
  onCaption(listener: (text: string) => void): void
}

/** Makes a page that does nothing else show what its shell hears from the service. */
const showBare = (page: Page, service: Service) =>
  page.evaluate(address => {
    // The listener comes before the socket, so that no caption arrives unheard.
    captions.onCaption(text => {
      document.querySelector('p')!.textContent = text
    })
    captions.listen(address)
  }, service.origin.replace('https', 'wss') + PATH)

const bareApp = { main: join(import.meta.dirname, 'captions.cjs') }

export const caption: Figure = {
  name: "a caption from the service's frame to the screen, against an application that only shows it",
  aim: 1.3,
  rounds: 41,
  summary: median,
  async prepare() {
    const [service, bareService] = [
      await startService({ port: 0 }),
      await startService({ port: 0 }),
    ]
    const app = await launch({ service })
    const bare = await launch({ ...bareApp, service: bareService })
    const [ourPage, barePage] = [await interpret(app), await bare.window('captions')]
    await showBare(barePage, bareService)
    // `listen` is a one-way message, so `showBare` returns before its socket is open. Nothing is
    // sent until both services have a connection.
    while (!(service.control.sockets(PATH).length && bareService.control.sockets(PATH).length)) {
      await new Promise(resolve => setTimeout(resolve, 20))
    }
    // Shared by both sides and the warm-up, so no text comes twice and a caption still on the page
    // cannot pass for the new one.
    let count = 0
    const ours = () => timeToScreen(ourPage, service, `Caption ${count++}.`)
    // A meeting has thousands of captions; the first ones pay for code that runs for the first time.
    for (let warm = 0; warm < 10; warm++) await ours()
    return {
      ours,
      bare: () => timeToScreen(barePage, bareService, `Caption ${count++}.`),
      end: async () => {
        // The applications close first, while their services still run.
        await Promise.all([app.close(), bare.close()])
        await Promise.all([service.close(), bareService.close()])
      },
    }
  },
}

interface Captions {
  sourceParagraphs: object[]
  targetParagraphs: object[]
}

export const longMeeting: Figure = {
  name: 'longest frame while captions grow after 3,000 paragraphs, against 10',
  aim: 'no frame over 50 ms',
  rounds: 3,
  async prepare() {
    const service = await startService({ port: 0 })
    const app = await launch({ service })
    const page = await interpret(app)
    const captions = await store<Captions>(page, 'simultaneous-interpretation')

    async function growAfter(count: number) {
      await captions.evaluate((captions, count) => {
        const paragraphs = (text: string) =>
          Array.from({ length: count }, (_, place) => ({
            finalText: `${place} ${text}`,
            pendingText: '',
            lang: '',
          }))
        captions.sourceParagraphs = paragraphs('The weather is nice today, so we walk in the park.')
        captions.targetParagraphs = paragraphs('今天天气很好，所以我们在公园散步。')
      }, count)
      // Lets the page draw the new list first, so that the cost of filling it is not taken for the
      // cost of growth.
      await page.waitForTimeout(300)
      return longestFrame(page, async () => {
        for (let words = 1; words <= 40; words++) {
          await captions.evaluate(
            (captions, { count, text }) => {
              // Stands in place of the last growing paragraph, since `slice` keeps only the first
              // `count`. With 10 paragraphs the list stays at eleven, and at the third step its
              // last one reads "word word word ".
              const spoken = { finalText: '', pendingText: text, lang: '' }
              captions.sourceParagraphs = [...captions.sourceParagraphs.slice(0, count), spoken]
              captions.targetParagraphs = [...captions.targetParagraphs.slice(0, count), spoken]
            },
            { count, text: 'word '.repeat(words) },
          )
          await page.waitForTimeout(50)
        }
      })
    }

    return {
      ours: () => growAfter(3000),
      bare: () => growAfter(10),
      end: async () => {
        await app.close()
        await service.close()
      },
    }
  },
}
