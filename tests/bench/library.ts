/*
 * Fills a service with 5,000 records for one signed-in user and measures how the record library
 * copes with them. Both figures go through `measured`, which opens one application for the whole
 * figure and closes it through `end`. `load` leaves the library, enters it again and fills its
 * list, and everything measured afterwards works on that list. The frame figure therefore loads
 * anew for each side, while the memory figure loads once and compares a second pass with the
 * first.
 */
import type { Page } from 'playwright-core'
import { type App, launch } from '../app'
import { signIn, store } from '../page-stores'
import { type Figure, median } from './figure'
import { longestFrame } from './frames'

const PHONE = '13800000001'
const PAGE_SIZE = 60
const LARGEST_PAGE = 100
const WHEEL_STEP = 500
const TEXTS = ['The weather is nice today. ', '今天天气很好。我们去公园散步。']

async function openLibrary() {
  const app = await launch()
  const page = await app.window('main')
  await signIn(app, page, PHONE)
  const { userid } = app.service.accounts.signIn(PHONE)
  for (let place = 0; place < 5000; place++) {
    // The leading number keeps every text different. Place 7 gives 「7 」 and the Chinese text four
    // times, place 6 gives the English one three times, so cards differ in height.
    const srcText = `${place} ${TEXTS[place % 2]!.repeat((place % 4) + 1)}`
    const content = { srcLang: 'en-US', targetLang: 'cmn-Hans-CN', srcText, targetText: TEXTS[0] }
    app.service.records.add(userid, content)
  }
  return { app, page }
}

/** Shows the library anew with so many of its records. */
async function load(page: Page, count: number) {
  await page.evaluate(() => location.assign('#/text-translate'))
  // Without this wait the `.card` below could still be one of the old page.
  await page.locator('.data-center-page').waitFor({ state: 'detached' })
  await page.evaluate(() => location.assign('#/data-center?type=text'))
  await page.locator('.card').first().waitFor()
  const library = await store<{ recordList: unknown[]; loadPage(count: number): Promise<void> }>(
    page,
    'data-center',
  )
  await library.evaluate(
    async (library, { count, largest }) => {
      // A list that already has `count` records asks for nothing more. Each call must add records,
      // or this never ends.
      while (library.recordList.length < count) await library.loadPage(largest)
    },
    { count, largest: LARGEST_PAGE },
  )
  await page.waitForTimeout(1000)
}

async function scrollThrough(page: Page, pixels: number) {
  // The wheel acts on what lies under the pointer.
  await page.locator('.px-page-container').hover()
  for (let scrolled = 0; scrolled < pixels; scrolled += WHEEL_STEP) {
    await page.mouse.wheel(0, WHEEL_STEP)
  }
}

/** Draws every card of the list once. */
const passThrough = (page: Page) =>
  page.locator('.px-page-container').evaluate(async container => {
    // `scrollHeight` is read at every step, so a list that grows on the way is still passed to its
    // end.
    for (let top = 0; top < container.scrollHeight; top += 1000) {
      container.scrollTop = top
      // A callback runs before its frame is painted, so only the second one shows that the first
      // frame is through.
      await new Promise(requestAnimationFrame)
      await new Promise(requestAnimationFrame)
    }
  })

const measured =
  (prepare: (opened: { app: App; page: Page }) => ReturnType<Figure['prepare']>) => async () => {
    const opened = await openLibrary()
    // `end` is there before `prepare` adds its own keys.
    return { end: () => opened.app.close(), ...(await prepare(opened)) }
  }

export const libraryFrames: Figure = {
  name: 'longest frame while the wheel turns in the record library with 5,000 records, against 60',
  aim: 'no frame over 50 ms',
  // Garbage is collected in some.
  rounds: 3,
  summary: median,
  prepare: measured(async ({ page }) => {
    const frames = async (count: number) => {
      await load(page, count)
      // That is 6 turns of the wheel for 60 records and 120 for 5,000.
      return longestFrame(page, () => scrollThrough(page, count === PAGE_SIZE ? 3000 : 60_000))
    }
    return { ours: () => frames(5000), bare: () => frames(PAGE_SIZE) }
  }),
}

/** Megabytes of the page's objects, without what is only waiting to be collected. */
async function memory(page: Page) {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await session.detach()
  return usedSize / 1024 / 1024
}

export const libraryMemory: Figure = {
  name: 'memory after passing through 5,000 records of the library again, against the first time',
  aim: 1.1,
  unit: 'MB',
  rounds: 1,
  prepare: measured(async ({ page }) => {
    await load(page, 5000)
    await passThrough(page)
    const first = await memory(page)
    return {
      // The first pass can't be repeated on a page that has made it, so its result is kept from
      // the preparation.
      bare: async () => first,
      async ours() {
        await passThrough(page)
        return memory(page)
      },
    }
  }),
}
