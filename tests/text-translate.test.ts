import type { Page } from 'playwright-core'
import { afterEach, describe, expect, it } from 'vitest'
import { type App, launch } from './app'
import { signIn, store } from './page-stores'

let app: App
afterEach(() => app?.close())

async function open() {
  app = await launch()
  return start()
}

async function start() {
  const page = await app.window('main')
  await page.getByRole('textbox').waitFor()
  // The language lists come with the catalogue, just after the first frame.
  const catalogue = await store<{ sortedLangList: unknown[] }>(page, 'text-tran-lang-config')
  await expect
    .poll(() => catalogue.evaluate(({ sortedLangList }) => sortedLangList.length))
    .toBeGreaterThan(0)
  return page
}

const source = (page: Page) => page.getByRole('textbox')
const translation = (page: Page) => page.locator('[aria-live=polite]')
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const isBusy = (page: Page) => page.getByRole('progressbar').isVisible()

async function translate(page: Page, text: string) {
  await source(page).fill(text)
  await finish(page)
}

/** Waits until a translation has begun and ended. */
async function finish(page: Page) {
  const content = await store<{ isTranslating: boolean }>(page, 'text-tran-text-content')
  const isTranslating = () => content.evaluate(({ isTranslating }) => isTranslating)
  await expect.poll(isTranslating, { timeout: 5000, interval: 10 }).toBe(true)
  await expect.poll(isTranslating, { timeout: 20_000 }).toBe(false)
}

/** Pastes as the keyboard does, whatever the system's clipboard holds. */
const paste = (page: Page, text: string) =>
  source(page).evaluate((area, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    clipboardData.setData('text/html', `<b>${text}</b>`)
    area.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, text)

describe('a translation', () => {
  it('grows while it arrives, and its record is there after a restart', async () => {
    let page = await open()
    const lengths = page.evaluate(async () => {
      const output = document.querySelector('[aria-live=polite]')!
      const lengths: number[] = []
      await new Promise<void>(resolve => {
        new MutationObserver(() => {
          lengths.push(output.textContent!.length)
          if (output.textContent!.includes('noodles')) resolve()
        }).observe(output, { characterData: true, childList: true, subtree: true })
      })
      return lengths
    })
    await translate(page, '今天天气很好。我们去公园散步。晚上一起吃面条。')
    const seen = await lengths
    expect(seen.length).toBeGreaterThan(3)
    expect(seen).toEqual(seen.toSorted((a, b) => a - b))

    await app.restart()
    page = await start()
    await button(page, 'History').click()
    await page.getByRole('article').click()
    await expect.poll(() => source(page).inputValue()).toContain('今天天气很好')
    expect(await translation(page).innerText()).toContain('noodles')
  })

  it('comes from the normal model when the large one stays silent for eight seconds', async () => {
    const page = await open()
    app.service.platform.reply('textTrans', { frames: 0 })
    await translate(page, '你好，朋友。')
    expect(await translation(page).innerText()).toMatch(/friend/i)
    const models = app.service.platform
      .requests('textTrans')
      .map(({ envelope }) => JSON.stringify(envelope).match(/"usellm":(\w+)/)?.[1])
    expect(models).toEqual(['true', 'false'])
    expect(await page.getByRole('alert').count()).toBe(0)
  })

  it('that is cut off gives one message, and the next try works', async () => {
    const page = await open()
    await page.clock.install()
    await button(page, 'Faster Translation under Speedy Mode').click()
    app.service.platform.reply('textTrans', { frames: 1, drop: true })
    await source(page).fill('你好。朋友。')
    await translation(page).getByText(/\w/).waitFor()
    await expect.poll(() => isBusy(page)).toBe(false)
    await page.clock.fastForward(8000)
    const message = page.getByText('Network error. Please check connection and retry')
    await message.waitFor()
    expect(await message.count()).toBe(1)

    await translate(page, '你好。朋友。再见。')
    expect(await translation(page).innerText()).toMatch(/goodbye|bye/i)
  })
})

describe('the input', () => {
  it('cuts a long paste, tells signed-out users why, and gives everything back on undo', async () => {
    const page = await open()
    await source(page).pressSequentially('ab')
    await source(page).press('ArrowLeft')
    await paste(page, 'x'.repeat(5000))
    await page.getByText('Word Limit Reached. Log in for more.').waitFor()
    await page.getByText('1000/1000').waitFor()
    expect(await source(page).inputValue()).toBe(`a${'x'.repeat(999)}`)
    await source(page).press('ControlOrMeta+z')
    expect(await source(page).inputValue()).toBe('ab')
  })

  it('takes what is pasted as plain text, without the quotes around a single line', async () => {
    const page = await open()
    for (const [copied, expected] of [
      ['"one line"', 'one line'],
      ['"two\nlines"', '"two\nlines"'],
      ['"', '"'],
    ] as const) {
      await source(page).fill('')
      await paste(page, copied)
      expect(await source(page).inputValue()).toBe(expected)
    }
  })

  it('waits for the end of a composition', async () => {
    const page = await open()
    const keyboard = await page.context().newCDPSession(page)
    await source(page).focus()
    for (const text of ['n', 'ni', 'ni hao']) {
      await keyboard.send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      })
    }
    expect(await page.getByText('/1000').count()).toBe(0)
    await keyboard.send('Input.insertText', { text: '你好' })
    await page.getByText('2/1000').waitFor()
  })
})

it('opens a record within a second of typing without translating', async () => {
  const page = await open()
  await translate(page, '你好')
  const first = await translation(page).innerText()
  await button(page, 'History').click()
  await source(page).fill('')
  await source(page).pressSequentially('再见')
  await page.getByRole('article').click()
  await page.waitForTimeout(1500)
  expect(await source(page).inputValue()).toBe('你好')
  expect(await translation(page).innerText()).toBe(first)
  expect(app.service.platform.requests('textTrans')).toHaveLength(1)
})

it('uploads the records of signed-out users once, and favours the one whose star was pressed', async () => {
  const page = await open()
  for (const text of ['一', '二', '三']) {
    await translate(page, text)
    await source(page).fill('')
  }
  await button(page, 'History').click()
  await page
    .getByRole('article')
    .filter({ hasText: '一' })
    .getByRole('button', { name: 'Bookmark' })
    .click()
  const dialog = await store<{ visible: boolean; triggerLoginSuccess(): void }>(page, 'authDialog')
  await expect.poll(() => dialog.evaluate(({ visible }) => visible)).toBe(true)
  await signIn(app, page, '13800000001')
  await dialog.evaluate(dialog => dialog.triggerLoginSuccess())

  await page.getByRole('button', { name: 'Unbookmark' }).waitFor()
  const favoured = page
    .getByRole('article')
    .filter({ has: page.getByRole('button', { name: 'Unbookmark' }) })
  expect(await favoured.innerText()).toContain('一')
  expect(await page.getByRole('article').count()).toBe(3)
  expect(app.service.requests('/business/v1/webBatchCreateTextRecord')).toHaveLength(1)
  expect(await page.evaluate(() => localStorage.getItem('text-tran-record'))).toBeNull()
})

it('speaks before everything has arrived, and stops on the second click', async () => {
  const page = await open()
  await translate(page, '今天天气很好。'.repeat(20))
  app.service.platform.reply('tts', { frameDelay: 100 })
  const speak = button(page, 'Broadcast').first()
  const speech = await store<{ isTTSPlaying: boolean }>(page, 'text-tran-tts')
  const isPlaying = () => speech.evaluate(({ isTTSPlaying }) => isTTSPlaying)
  await speak.click()
  await expect.poll(isPlaying, { timeout: 20_000 }).toBe(true)
  const sent = () => app.service.platform.requests('tts')[0]?.frames ?? 0
  const begun = sent()
  await expect.poll(sent).toBeGreaterThan(begun)
  await speak.click()
  expect(await isPlaying()).toBe(false)
})

it('turns a like into a dislike with its reasons, for signed-out users too', async () => {
  const page = await open()
  await translate(page, '你好')
  await button(page, 'Like').click()
  await button(page, 'Dislike').click()
  await page.getByText('Grammatical Error').click()
  await button(page, 'Submit Feedback').click()
  await page.getByText('Submitted. Thank you for your feedback.').waitFor()
  expect(app.service.records.feedback()).toMatchObject([
    { fields: { feedbackStatus: 2, feedbackType: 'Grammatical Error', srcText: '你好' } },
  ])
})
