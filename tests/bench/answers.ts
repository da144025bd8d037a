import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type App, launch } from '../app'
import { signIn } from '../page-stores'
import { textOf } from './explanation'
import { type Figure, median } from './figure'
import { longestFrame, workOf } from './frames'

const PIECE = 12

/** Lets an answer of that length stream in as fast as a quick model writes. */
function stream({ service }: App, page: Page, words: number) {
  const { tell } = service.interviews
  const qaId = `${Math.random()}`
  const text = textOf(words)
  return longestFrame(page, async () => {
    tell({ type: 'answer_start', qaId, question: qaId, modelName: 'Bench' })
    for (let start = 0; start < text.length; start += PIECE) {
      tell({ type: 'answer_chunk', qaId, delta: text.slice(start, start + PIECE) })
      await wait(2)
    }
    tell({ type: 'answer_done', qaId, answer: text })
    // A look for its text would take the page as long as several of its frames.
    await page.locator('.answer-card.streaming').waitFor({ state: 'detached', timeout: 60_000 })
  })
}

/** Starts an interview as the user does; `ask` has questions asked and answered, word by word with a `pause`. */
async function interview() {
  const app = await launch()
  const page = await app.window('main')
  const { interviews } = app.service
  interviews.say([])
  await page.getByText('Tazu', { exact: true }).first().click()
  await signIn(app, page, '13800000001')
  await page.getByRole('button', { name: 'Skip context' }).click()
  await page.getByRole('button', { name: 'Start', exact: true }).click()
  while (!app.service.sockets('/interview/answers').length) await wait(50)
  let seq = 0
  async function ask(count: number, pause?: number) {
    for (const end = seq + count; seq < end; ) {
      const [qaId, question] = [`${++seq}`, `What is question ${seq} about?`]
      const heard = { segment_id: '', speaker: 0, seq }
      for (let words = 5; pause && words < question.length; words += 5) {
        interviews.tell({ type: 'asr_partial', text: question.slice(0, words), ...heard })
        await wait(pause)
      }
      interviews.tell({ type: 'transcription', text: question, ...heard })
      interviews.tell({ type: 'answer_start', qaId, question, modelName: 'Bench' })
      interviews.tell({ type: 'answer_done', qaId, answer: textOf(100) })
    }
  }
  const answered = () => page.getByRole('article').getByText(`question ${seq} about`).waitFor()
  return { app, page, ask, answered }
}

export const longAnswer: Figure = {
  name: 'longest frame while an answer of 5,000 words streams in after 100 questions, against 50',
  aim: 'no frame over 50 ms',
  rounds: 3,
  async prepare() {
    const { app, page, ask, answered } = await interview()
    await ask(100)
    await answered()
    return {
      ours: () => stream(app, page, 5000),
      bare: () => stream(app, page, 50),
      end: () => app.close(),
    }
  },
}

export const longInterview: Figure = {
  name: "the page's work for a question of an interview after 1,000 questions, against 50",
  aim: 1.3,
  rounds: 1,
  async prepare() {
    const { app, page, ask, answered } = await interview()
    async function askAfter(count: number) {
      await ask(count)
      await answered()
      await wait(1000)
      // The garbage of so many quick questions is collected in some of them.
      const results: number[] = []
      for (const _ of [1, 2, 3]) results.push((await workOf(page, () => ask(10, 80))) / 10)
      return median(results)
    }
    return { bare: () => askAfter(50), ours: () => askAfter(920), end: () => app.close() }
  },
}
