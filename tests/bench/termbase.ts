/*
 * Compares a termbase of 2,000 terms with one of 20 in the same signed-in application.
 * `prepareBases` makes both, and `measured` turns one measurement into a pair that differs only in
 * the base it is given. A measurement opens its base and must close it again, because the next one
 * starts from the page without a detail table. One figure watches frames during use, the other the
 * work behind a single key press.
 */
import type { Page } from 'playwright-core'
import type { TermPair } from '../../service/termbases'
import { type App, launch } from '../app'
import { signIn } from '../page-stores'
import type { Figure } from './figure'
import { longestFrame } from './frames'

const PHONE = '13800000001'
const FEW = 20
const MANY = 2000

async function prepareBases() {
  const app = await launch()
  const page = await app.window('main')
  await signIn(app, page, PHONE)
  const { userid } = app.service.accounts.signIn(PHONE)
  const make = (size: number) => {
    const terms = Array.from(
      { length: size },
      (_, at): TermPair => [`术语${at}`, `term number ${at}`],
    )
    return `${app.service.termbases.add(userid, `${size}`, terms).baseId}`
  }
  return { app, page, ids: { few: make(FEW), many: make(MANY) } }
}

const firstCell = (page: Page) =>
  page.getByRole('textbox', { name: 'Chinese', exact: true }).first()

async function open(page: Page, baseId: string) {
  await page.evaluate(id => location.assign(`#/terminology-database?tab=detail&id=${id}`), baseId)
  await firstCell(page).waitFor()
}

async function close(page: Page) {
  await page.evaluate(() => location.assign('#/terminology-database'))
  // The next `open` waits for a first cell, and one left over from this base would satisfy it at
  // once.
  await firstCell(page).waitFor({ state: 'detached' })
}

/** Opens a termbase, scrolls to its end, and searches it. */
async function use(page: Page, baseId: string) {
  await open(page, baseId)
  await page.locator('.term-table').hover()
  // In all 120,000 pixels, sent without waiting for the table to follow.
  for (let turn = 0; turn < 60; turn++) await page.mouse.wheel(0, 2000)
  for (const [keyword, first] of [
    ['9', '术语9'],
    ['', '术语0'],
  ] as const) {
    await page.getByPlaceholder('Enter Search Content').fill(keyword)
    await page.keyboard.press('Enter')
    while ((await firstCell(page).inputValue()) !== first) await page.waitForTimeout(50)
  }
}

const measured =
  (measure: (page: Page, baseId: string) => Promise<number>): Figure['prepare'] =>
  async () => {
    const { app, page, ids }: { app: App; page: Page; ids: Record<string, string> } =
      await prepareBases()
    // The first time loads the code.
    await open(page, ids.few!)
    await close(page)
    return {
      ours: () => measure(page, ids.many!),
      bare: () => measure(page, ids.few!),
      end: () => app.close(),
    }
  }

export const termbaseFrames: Figure = {
  name: 'longest frame while a termbase of 2,000 terms is opened, scrolled and searched, against 20',
  aim: 'no frame over 50 ms',
  rounds: 2,
  prepare: measured(async (page, baseId) => {
    const longest = await longestFrame(page, () => use(page, baseId))
    await close(page)
    return longest
  }),
}

/** Milliseconds from a key press in a cell until the frame that shows it has been handed over. */
const keyTime = (page: Page) =>
  firstCell(page).evaluate(async cell => {
    const input = cell as HTMLInputElement
    input.focus()
    const start = performance.now()
    // Unlike setting `value`, this fires the input event that the page listens to, before the call
    // returns.
    document.execCommand('insertText', false, '字')
    // Lets work that the input event queued as microtasks run, so it is part of the time.
    await Promise.resolve()
    // Asking for the rectangle forces the pending style and layout work to happen now.
    input.getBoundingClientRect()
    const time = performance.now() - start
    // Not counted: it only keeps the next press out of this frame.
    await new Promise(requestAnimationFrame)
    return time
  })

export const termbaseKey: Figure = {
  name: 'work for a key press in a cell of 2,000 terms, against 20',
  aim: 'within one frame, 16 ms',
  rounds: 3,
  prepare: measured(async (page, baseId) => {
    await open(page, baseId)
    const times: number[] = []
    for (let press = 0; press < 20; press++) times.push(await keyTime(page))
    await page.keyboard.press('Tab')
    await close(page)
    // The slowest of the 20 presses stands for the round, since one late key is already felt.
    return Math.max(...times)
  }),
}
