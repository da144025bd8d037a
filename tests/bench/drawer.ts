/*
 * Measures how a record's details open in the library of records. The first figure times the
 * drawer with a short text against a white sheet that fetches the same text itself; the second
 * compares the longest frame for a conversation of many lines and one of few. Both sign in, put
 * records into the service, and open them through the page's store and not by a click. Each
 * opening ends with the drawer closed and hidden, so that the next one starts from the same state.
 */
import type { Page } from 'playwright-core'
import { type App, launch } from '../app'
import { signIn, store } from '../page-stores'
import type { Figure } from './figure'
import { longestFrame } from './frames'

const PHONE = '13800000001'
const PATH = '/files/results/bare'
const srcText = 'The weather is nice today. '.repeat(20)

interface Library {
  recordList: { recordId: string; srcText: string }[]
  openCardDrawer(record: object): void
  closeCardDrawer(): void
}

/** Milliseconds until the drawn drawer shows the whole text. */
async function openOurs(page: Page, place: number) {
  // The clock starts and stops inside the page, so the test's messages to the browser are not part
  // of the time.
  const library = await store<Library>(page, 'data-center')
  const time = await library.evaluate(async (library, place) => {
    const record = library.recordList[place]!
    const start = performance.now()
    library.openCardDrawer(record)
    const frame = () => new Promise(resolve => requestAnimationFrame(resolve))
    // Compares the whole text, so neither an empty drawer nor the record shown before ends the
    // wait.
    while (document.querySelector('.record-detail .source p')?.textContent !== record.srcText)
      await frame()
    // The text is in the document by now, but may not be painted; one more frame lets that happen.
    await frame()
    return performance.now() - start
  }, place)
  await library.evaluate(library => library.closeCardDrawer())
  await page.locator('.record-detail').waitFor({ state: 'hidden' })
  return time
}

/** A white sheet with the same data from the same service. */
async function openBare(app: App, page: Page) {
  // Prepares the reply to the one request that the sheet makes below.
  app.service.next(PATH, { code: '000000', data: { srcText, targetText: srcText } })
  // The service's host is read from the last request that it received, so the application must
  // have made one already.
  const host = app.service.requests().at(-1)?.headers.host
  return page.evaluate(async address => {
    const start = performance.now()
    const sheet = document.createElement('aside')
    sheet.style.cssText =
      'position: fixed; inset: 40px 8px 8px 40%; z-index: 3000; background: #fff'
    document.body.append(sheet)
    const reply = await fetch(address, { method: 'POST', body: '{}' })
    const { data } = await reply.json()
    sheet.textContent = `${data.srcText}\n${data.targetText}`
    // The first callback comes before the text is painted, the second after it.
    for (const _ of [1, 2]) await new Promise(resolve => requestAnimationFrame(resolve))
    const time = performance.now() - start
    sheet.remove()
    return time
  }, `https://${host}${PATH}`)
}

export const drawerOpening: Figure = {
  name: "a record's details, from the click until they are drawn, against a blank drawer",
  aim: 1.5,
  rounds: 15,
  async prepare() {
    const app = await launch()
    const page = await app.window('main')
    await signIn(app, page, PHONE)
    const { userid } = app.service.accounts.signIn(PHONE)
    // The two texts differ only in their last word, which is enough for `openOurs` to tell one
    // record from the other.
    for (const end of ['One', 'Two']) {
      const content = { srcLang: 'en-US', targetLang: 'cmn-Hans-CN', targetText: srcText }
      app.service.records.add(userid, { ...content, srcText: srcText + end })
    }
    await page.evaluate(() => location.assign('#/data-center?type=text'))
    await page.locator('.card').first().waitFor()
    // The first time loads the code.
    await openOurs(page, 0)
    // The warm-up opened record 0, so the rounds open 1, 0, 1 and so on, never the same one twice
    // running.
    let round = 0
    return {
      // The closed drawer still holds the record before.
      ours: () => openOurs(page, ++round % 2),
      bare: () => openBare(app, page),
      end: () => app.close(),
    }
  },
}

export const deviceTranscript: Figure = {
  name: "longest frame while a device's conversation of 3,000 lines opens, against 10",
  aim: 'no frame over 50 ms',
  rounds: 5,
  async prepare() {
    const app = await launch()
    const page = await app.window('main')
    await signIn(app, page, PHONE)
    const { records, accounts } = app.service
    const { userid } = accounts.signIn(PHONE)
    records.addSamples(userid)
    await page.evaluate(() => location.assign('#/data-center?platform=device&type=fyj_session'))
    await page.locator('.card').first().waitFor()
    const library = await store<Library>(page, 'data-center')
    // The ids are read once, and their places are used from then on: `ids[place]` and
    // `recordList[place]` must mean the same record.
    const ids = await library.evaluate(async library => {
      // The list is loaded again once the user's account is known.
      while (library.recordList.length < 2) await new Promise(requestAnimationFrame)
      return library.recordList.map(({ recordId }) => recordId)
    })

    /** Opens a record, and closes it again. */
    async function open(place: number) {
      // Bound to the record's id, so that lines left from another record do not count as shown.
      const shown = page.locator(`.record-detail[data-record="${ids[place]}"] .line`).first()
      const frame = await longestFrame(page, async () => {
        await library.evaluate((library, place) => {
          library.openCardDrawer(library.recordList[place]!)
        }, place)
        await shown.waitFor()
        // The watch goes on after the first line is there, to catch long frames while the rest is
        // drawn.
        await page.waitForTimeout(500)
      })
      await library.evaluate(library => library.closeCardDrawer())
      await page.locator('.record-detail').waitFor({ state: 'hidden' })
      return frame
    }

    // The places are those that the figure opens at the end: record 0 gets 10 lines for `bare`,
    // record 1 gets 3,000 for `ours`.
    const lengths = [10, 3000]
    for (const [place, length] of lengths.entries()) {
      // The service makes a sample's lines when it is first asked for.
      await open(place)
      const line = { srcText: srcText.slice(0, 80), targetText: srcText.slice(0, 80) }
      const languages = {
        srcLang: 'en-US',
        targetLang: 'cmn-Hans-CN',
        srcLangCN: '',
        targetLangCN: '',
      }
      const content = Array.from({ length }, () => ({ ...line, ...languages }))
      records.change(userid, ids[place]!, { content })
    }
    return { bare: () => open(0), ours: () => open(1), end: () => app.close() }
  },
}
