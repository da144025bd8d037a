import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type App, launch } from '../app'
import { signIn } from '../page-stores'
import { textOf } from './explanation'
import type { Figure } from './figure'
import { longestFrame } from './frames'

const QUESTIONS = 100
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

export const longAnswer: Figure = {
  name: 'longest frame while an answer of 5,000 words streams in after 100 questions, against 50',
  aim: 'no frame over 50 ms',
  rounds: 3,
  async prepare() {
    const app = await launch()
    const page = await app.window('main')
    app.service.interviews.say([])
    await page.getByText('Tazu', { exact: true }).first().click()
    await signIn(app, page, '13800000001')
    await page.getByRole('button', { name: 'Skip context' }).click()
    await page.getByRole('button', { name: 'Start', exact: true }).click()
    while (!app.service.sockets('/interview/answers').length) await wait(50)
    const { tell } = app.service.interviews
    for (let seq = 1; seq <= QUESTIONS; seq++) {
      const [qaId, question] = [`${seq}`, `What is question ${seq} about?`]
      tell({ type: 'transcription', text: question, segment_id: '', speaker: 0, seq })
      tell({ type: 'answer_start', qaId, question, modelName: 'Bench' })
      tell({ type: 'answer_done', qaId, answer: textOf(100) })
    }
    await page
      .getByRole('article')
      .nth(QUESTIONS - 1)
      .waitFor()
    return {
      ours: () => stream(app, page, 5000),
      bare: () => stream(app, page, 50),
      end: () => app.close(),
    }
  },
}
