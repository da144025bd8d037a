/*
 * Measures whether the page stays fluent while a long explanation streams in, against a short one.
 * Each round enters a new text, prepares the service's reply, and watches the frames from the
 * click until the element below the finished explanation appears.
 */
import type { Page } from 'playwright-core'
import { type App, launch } from '../app'
import { signIn } from '../page-stores'
import type { Figure } from './figure'
import { longestFrame } from './frames'

const PARAGRAPHS = [
  '## What the **term** means',
  'A longer paragraph with *emphasis*, `code` and a [link](https://localhost) that goes on for a while. '.repeat(
    4,
  ),
  '- one thing\n- another thing with more words\n- a third one',
  '| term | meaning |\n| --- | --- |\n| one | first |\n| two | second |',
]

/**
 * Adds whole paragraphs in rotation until the count is reached, so the text may be longer than
 * asked: for 50 words it is the heading's 5 and the long paragraph's 60.
 */
export function textOf(words: number) {
  const paragraphs: string[] = []
  for (let count = 0; count < words; ) {
    const next = PARAGRAPHS[paragraphs.length % PARAGRAPHS.length]!
    count += next.split(/\s+/).length
    paragraphs.push(next)
  }
  return paragraphs.join('\n\n')
}

/** Lets an explanation of that length stream in as fast as a quick model writes. */
async function stream(app: App, page: Page, words: number) {
  const panel = page.getByRole('region', { name: 'Term Explanation' })
  // A new text each time, so that the explanation before it gives way to the button; the two waits
  // below depend on that.
  await page.getByRole('textbox').fill(`A text to explain ${Math.random()}`)
  const entry = page.getByRole('button', { name: 'Term Explanation', exact: true })
  await panel.waitFor({ state: 'hidden' })
  await entry.waitFor()
  app.service.speechCloud.reply('aiAssist', { text: textOf(words), frameDelay: 2 })
  return longestFrame(page, async () => {
    await entry.click()
    // Its text would be looked for in the whole page, which takes longer than a frame.
    await page.locator('.generated-panel .body > small').waitFor({ timeout: 120_000 })
  })
}

export const explanation: Figure = {
  name: 'longest frame while an explanation of 5,000 words streams in, against 50',
  aim: 'no frame over 50 ms',
  rounds: 2,
  async prepare() {
    const app = await launch()
    const page = await app.window('main')
    await signIn(app, page, '13800000022')
    return {
      ours: () => stream(app, page, 5000),
      bare: () => stream(app, page, 50),
      end: () => app.close(),
    }
  },
}
