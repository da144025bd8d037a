/*
 * Measures whether the history stays fluent when it is long. The records are put straight into the
 * page's store, and the wheel is then turned until the list's end while the frames are watched.
 */
import type { Page } from 'playwright-core'
import { launch } from '../app'
import { store } from '../page-stores'
import type { Figure } from './figure'
import { longestFrame } from './frames'

const TEXTS = [
  '今天天气很好。我们去公园散步。',
  'The weather is nice today. ',
  '今日はとても良い天気ですね。',
]
const WHEEL_STEP = 1000

async function showRecords(page: Page, count: number) {
  const records = await store<{ recordList: unknown[] }>(page, 'text-tran-record')
  await records.evaluate(
    (records, { count, texts }) => {
      // Lengths and languages vary by place, so that the entries differ in size. Record 7 has the
      // English text three times, the Japanese one four times as its translation, and is a
      // favourite.
      records.recordList = Array.from({ length: count }, (_, place) => ({
        recordId: `${place}`,
        srcLang: 'lang-Auto',
        recogLangs: ['en-US'],
        targetLang: 'cmn-Hans-CN',
        srcText: `${place} ${texts[place % texts.length]!.repeat((place % 5) + 1)}`,
        targetText: texts[(place + 1) % texts.length]!.repeat((place % 4) + 1),
        favor: place % 7 === 0,
        favorId: '',
      }))
    },
    { count, texts: TEXTS },
  )
}

/** Turns the wheel through the whole list. */
async function scrollThrough(page: Page, count: number) {
  await showRecords(page, count)
  const list = page.locator('.record-silder .list')
  // The round before left the list at its end, where there would be nothing to scroll.
  await list.evaluate(list => list.scrollTo(0, 0))
  // The wheel acts on what lies under the pointer.
  await list.hover()
  // Allows one pixel, because `scrollTop` can be a fraction and the sum may stay just below the
  // height.
  const isAtEnd = () =>
    list.evaluate(
      ({ scrollTop, clientHeight, scrollHeight }) => scrollTop + clientHeight >= scrollHeight - 1,
    )
  return longestFrame(page, async () => {
    while (!(await isAtEnd())) await page.mouse.wheel(0, WHEEL_STEP)
  })
}

export const history: Figure = {
  name: 'longest frame while the wheel turns through a history of 1,000 records, against 10',
  aim: 'no frame over 50 ms',
  rounds: 2,
  async prepare() {
    const app = await launch()
    const page = await app.window('main')
    await page.getByRole('button', { name: 'History', exact: true }).click()
    return {
      ours: () => scrollThrough(page, 1000),
      bare: () => scrollThrough(page, 10),
      end: () => app.close(),
    }
  },
}
