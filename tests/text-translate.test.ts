import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { type App, launch } from './app'
import { logInAsAsked } from './login-dialog'
import { signIn, startAfresh, store } from './page-stores'

let app: App
/**
 * Reassigned before each test and again after a restart, so helpers must read it when called and
 * not keep an earlier value.
 */
let page: Page

beforeAll(async () => {
  app = await launch()
})
afterAll(() => app.close())

beforeEach(async () => {
  app.service.reset()
  page = await app.window('main')
  await startAfresh(page)
  await showPage()
})

/**
 * Also needed after a restart, where `beforeEach` does not run.
 */
async function showPage() {
  await source().waitFor()
  // The language lists come with the catalogue, just after the first frame.
  const catalogue = await store<{ sortedLangList: unknown[] }>(page, 'text-tran-lang-config')
  await expect
    .poll(() => catalogue.evaluate(({ sortedLangList }) => sortedLangList.length))
    .toBeGreaterThan(0)
}

/**
 * The locators are functions because `page` is unset while the module loads and is replaced later;
 * a locator built once would stay bound to an old window.
 */
const source = () => page.getByRole('textbox', { name: 'Enter the text to be translated' })
const translation = () => page.locator('[aria-live=polite]')
/**
 * Without `exact`, Playwright matches names by substring and ignores case, so 'Like' would also
 * find 'Dislike', and 'Bookmark' would find 'Unbookmark'.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const isBusy = () => page.getByRole('progressbar').isVisible()

/** Waits until the translation has begun, as only the service surely notices, and ended. */
async function translate(text: string) {
  const content = await store<{ isTranslating: boolean }>(page, 'text-tran-text-content')
  const requests = () => app.service.speechCloud.requests('textTrans').length
  // Counted before the text is filled in, or a quick request would already be included and the
  // poll for a higher count would never succeed.
  const before = requests()
  await source().fill(text)
  await expect.poll(requests).toBeGreaterThan(before)
  const isTranslating = () => content.evaluate(({ isTranslating }) => isTranslating)
  // `isTranslating` is false before the start as well as after the end, so this poll means
  // something only once the new request has been seen.
  await expect.poll(isTranslating, { timeout: 20_000 }).toBe(false)
}

/** Pastes as the keyboard does, whatever the system's clipboard holds. */
const paste = (text: string) =>
  source().evaluate((area, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    // The HTML flavour differs from the plain one by its tags, so a page that took the wrong
    // flavour would show them or lose the match.
    clipboardData.setData('text/html', `<b>${text}</b>`)
    // A scripted paste event makes the browser insert nothing by itself; whatever text appears was
    // put there by the page's own handler.
    area.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, text)

describe('a translation', () => {
  it('grows while it arrives, and its record is there after a restart', async () => {
    // Deliberately not awaited here: the observer has to be watching before `translate` starts,
    // and its promise resolves only when the last word, 'noodles', has arrived.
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
    await translate('今天天气很好。我们去公园散步。晚上一起吃面条。')
    const seen = await lengths
    expect(seen.length).toBeGreaterThan(3)
    // Equal neighbours are allowed, shrinking is not: 3, 9, 9, 14 passes, while 3, 9, 7 differs
    // from its sorted copy and fails. `toSorted` leaves `seen` itself untouched.
    expect(seen).toEqual(seen.toSorted((a, b) => a - b))

    await app.restart()
    // The restart gives a new window. `startAfresh` is left out, since this test is about what
    // outlives the restart.
    page = await app.window('main')
    await showPage()
    await button('History').click()
    await page.getByRole('article').click()
    await expect.poll(() => source().inputValue()).toContain('今天天气很好')
    expect(await translation().innerText()).toContain('noodles')
  })
})

describe('the input', () => {
  it('cuts a long paste, tells signed-out users why, and gives everything back on undo', async () => {
    await source().pressSequentially('ab')
    // Puts the caret between 'a' and 'b'. The paste would make 1 + 5000 + 1 characters; the first
    // 1000 are kept, which are 'a' and 999 of the pasted ones, so 'b' is cut off too.
    await source().press('ArrowLeft')
    await paste('x'.repeat(5000))
    await page.getByText('Word Limit Reached. Log in for more.').waitFor()
    await page.getByText('1000/1000').waitFor()
    expect(await source().inputValue()).toBe(`a${'x'.repeat(999)}`)
    // The caret stands at the end of the cut text, so it is in view when the box is scrolled right
    // to the bottom.
    const isCaretVisible = ({ scrollTop, clientHeight, scrollHeight }: Element) =>
      scrollTop + clientHeight === scrollHeight
    expect(await source().evaluate(isCaretVisible)).toBe(true)
    // A single undo must bring back the 'b' that was cut as well as remove the paste.
    await source().press('ControlOrMeta+z')
    expect(await source().inputValue()).toBe('ab')
  })

  it('keeps a long text whole when the login runs out', async () => {
    await signIn(app, page, '13800000001')
    await source().fill('x'.repeat(1200))
    await page.getByText('1200/3500').waitFor()
    const user = await store<{ expire(): void }>(page, 'userLogin')
    // The limit falls from 3500 to 1000 while 1200 characters stand in the box; they stay, and
    // only further typing is refused.
    await user.evaluate(user => user.expire())
    await page.getByText('1200/1000').waitFor()
    await source().press('y')
    await page.getByText('Word Limit Reached. Log in for more.').waitFor()
    // Tells whether the 'y' was refused: had it been taken, Backspace would remove just that and
    // leave 1200 characters instead of 1199.
    await source().press('Backspace')
    await page.getByText('1199/1000').waitFor()
    expect(await source().inputValue()).toBe('x'.repeat(1199))
  })

  it('takes what is pasted as plain text, without the quotes around a single line', async () => {
    // Quotes go only when they enclose one line. Text with a line break keeps them, and a lone
    // quote, which is both first and last character, must not be treated as a pair.
    for (const [copied, expected] of [
      ['"one line"', 'one line'],
      ['"two\nlines"', '"two\nlines"'],
      ['"', '"'],
    ] as const) {
      await source().fill('')
      await paste(copied)
      expect(await source().inputValue()).toBe(expected)
    }
  })

  it('waits for the end of a composition', async () => {
    // Composition cannot be produced with ordinary key presses, so the test speaks to Chromium's
    // DevTools protocol directly.
    const keyboard = await page.context().newCDPSession(page)
    await source().focus()
    for (const text of ['n', 'ni', 'ni hao']) {
      await keyboard.send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      })
    }
    // The composed letters are not counted yet; the counter appears after `insertText` commits the
    // two characters.
    expect(await page.getByText('/1000').count()).toBe(0)
    await keyboard.send('Input.insertText', { text: '你好' })
    await page.getByText('2/1000').waitFor()
  })
})

it('opens a record within a second of typing without translating', async () => {
  await translate('你好')
  const first = await translation().innerText()
  await button('History').click()
  // However slow the machine is, the click follows at once.
  const card = page.getByRole('article').getByRole('button', { name: '你好' })
  // The click is scheduled inside the page by the input event itself, so no round trip to the test
  // can stretch the gap. `once` keeps later typing from opening the record again.
  await card.evaluate((card: HTMLElement) => {
    document.addEventListener('input', () => setTimeout(() => card.click()), { once: true })
  })
  await source().fill('再见')
  await expect.poll(() => source().inputValue()).toBe('你好')
  expect(await translation().innerText()).toBe(first)
  await translate('谢谢')
  // '再见' must be missing: opening the record replaced it before it was sent. The later translation
  // shows that typing still works afterwards.
  const texts = app.service.speechCloud.requests('textTrans').map(({ envelope }) => envelope.t)
  expect(texts).toEqual(['你好', '谢谢'])
})

it('calls the history empty only when the service has said so', async () => {
  await button('History').click()
  await page.getByText('No Records').waitFor()
  // Held before signing in, because signing in is what makes the page ask for the list. The
  // loading ring can then be observed before the failure is let through.
  const release = app.service.hold('/business/v1/webTextRecordList', { status: 500 })
  await signIn(app, page, '13800000021')
  await page.locator('.record-silder .loading-ring').waitFor()
  release()
  await page.getByText('Data loading failed').waitFor()
  expect(await page.getByText('No Records').count()).toBe(0)
  await button('Retry').click()
  await page.getByText('No Records').waitFor()
})

it('uploads the records of signed-out users once, and favours the one whose star was pressed', async () => {
  for (const text of ['一', '二', '三']) {
    await translate(text)
    await source().fill('')
  }
  await button('History').click()
  await page
    .getByRole('article')
    .filter({ hasText: '一' })
    .getByRole('button', { name: 'Bookmark' })
    .click()
  await logInAsAsked(page, '13800000001')

  await page.getByRole('button', { name: 'Unbookmark' }).waitFor()
  // The locator is evaluated anew at each use and finds the card by its 'Unbookmark' button, so it
  // stops matching once that card is deleted.
  const favoured = page
    .getByRole('article')
    .filter({ has: page.getByRole('button', { name: 'Unbookmark' }) })
  expect(await favoured.innerText()).toContain('一')
  expect(await page.getByRole('article').count()).toBe(3)
  // Three local records go up in one batch, and the local copy is gone afterwards.
  expect(app.service.requests('/business/v1/webBatchCreateTextRecord')).toHaveLength(1)
  expect(await page.evaluate(() => localStorage.getItem('text-tran-record'))).toBeNull()

  await favoured.hover()
  await favoured.getByRole('button', { name: 'Delete' }).click()
  // The double click checks that a second press on the confirmation does not send a second
  // deletion.
  await button('Confirm Deletion').dblclick()
  await favoured.waitFor({ state: 'detached' })
  expect(app.service.requests('/business/v1/deleteRecordById')).toHaveLength(1)
})

it('favours the text whose star was pressed while its translation still arrived', async () => {
  const finish = app.service.speechCloud.hold('textTrans')
  // `translate` cannot be used here, as it waits for an end that is being held back. Waiting for
  // `\w`, which matches no Chinese characters, shows that part of the English has arrived.
  await source().fill('今天天气很好。我们去公园散步。')
  await translation().getByText(/\w/).waitFor()
  await button('Bookmark').click()
  await page.getByRole('dialog').waitFor()
  finish()
  await expect.poll(() => isBusy()).toBe(false)
  await logInAsAsked(page, '13800000001')
  await page.getByText('Bookmarked', { exact: true }).waitFor()
  await button('History').click()
  const card = page.getByRole('article').filter({ hasText: '公园' })
  await card.getByRole('button', { name: 'Unbookmark' }).waitFor()
})

it('goes on signed out when the login was ended elsewhere, and renews a refused token', async () => {
  await signIn(app, page, '13800000003')
  await translate('你好')
  app.service.accounts.displace('13800000003')
  // The displaced login comes to light with this request; the text must survive and still be
  // translated.
  await translate('再见')
  await page.getByText('Logged in on another device').waitFor()
  expect(await translation().innerText()).toMatch(/bye/i)
  expect(await source().inputValue()).toBe('再见')

  app.service.speechCloud.expireTokens()
  await translate('谢谢')
  expect(await translation().innerText()).toMatch(/thank/i)
  expect(await page.getByText('Network error').count()).toBe(0)
})

it('leaves the style that is being written alone when the stored one arrives late', async () => {
  await signIn(app, page, '13800000004')
  // Leaving the text page and coming back makes it ask for the stored style again, this time with
  // the answer held.
  await button('Document').click()
  await source().waitFor({ state: 'detached' })
  const settings = '/business/v1/user/querySettings'
  // Registered before the request can go out and awaited only after the release, so the answer
  // cannot slip by unnoticed.
  const answered = page.waitForResponse(response => response.url().includes(settings))
  const release = app.service.hold(settings, {}, 2)
  await button('Text').click()
  await page.getByRole('button', { name: 'Translation Style' }).click()
  const words = page.getByRole('textbox', { name: 'Translation Style' })
  await words.fill('Like a letter')
  release()
  await answered
  expect(await words.inputValue()).toBe('Like a letter')
})

it('does nothing for whoever signs in that another user has asked for or written', async () => {
  await signIn(app, page, '13800000051')
  const user = await store<{ expire(): void }>(page, 'userLogin')
  const expire = () => user.evaluate(user => user.expire())
  // Matches any path that saves settings or creates a record, the batch upload included, whatever
  // its capitals.
  const isStored = () =>
    app.service.requests().some(({ path }) => /updateSettings|createTextRecord/i.test(path))

  await translate('你好')
  await button('Dislike').click()
  await page.getByText('Grammatical Error').waitFor()
  // The pattern repeated below: one user opens a dialog or asks for something, the login ends, and
  // a different user signs in, for whom nothing of it may be carried out.
  await expire()
  await signIn(app, page, '13800000052')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await translate('你好')
  await button('History').click()
  await page.getByRole('article').hover()
  await page.getByRole('article').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog').waitFor()
  await expire()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await button('Bookmark').click()
  await page.getByRole('dialog').waitFor()
  // Translating while signed in stores records of its own, so the count must start again before
  // the part that `isStored` judges.
  app.service.reset()
  await signIn(app, page, '13800000053')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: 'Translation Style' }).click()
  await page.getByRole('textbox', { name: 'Translation Style' }).fill('Like a letter')
  await expire()
  await button('Save').click()
  await page.getByRole('dialog').waitFor()
  await signIn(app, page, '13800000054')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  // That a request is not sent cannot be waited for, so a late one is given half a second to show
  // up.
  await page.waitForTimeout(500)
  expect(isStored()).toBe(false)
})

it('takes a text along to the account that is chosen, where the AI works on it', async () => {
  const member = '13800000003'
  const polish = async (meanwhile?: () => Promise<void>) => {
    await button('AI Polish').click()
    await page.getByRole('menuitem', { name: 'Academic' }).click()
    await meanwhile?.()
    await button('Replace').waitFor()
    await button('Discard').click()
  }
  // Lists the account type under which records were created, in order, showing which account the
  // text was taken to.
  const accounts = () =>
    app.service
      .requests()
      .filter(({ path }) => /createTextRecord$/i.test(path))
      .map(({ headers }) => headers['x-account-type'])

  await translate('今天天气很好')
  await button('AI Polish').click()
  await logInAsAsked(page, member, 'Enterprise')
  await polish()
  expect(accounts()).toEqual(['MEMBER'])

  const user = await store<{ expire(): void }>(page, 'userLogin')
  await user.evaluate(user => user.expire())
  await button('AI Polish').click()
  await logInAsAsked(page, member, 'Personal')
  // The late answer leaves time to press 'Term Explanation' while the polish still waits for its
  // record. Two AI requests in total, one per polish, mean that press started none.
  app.service.next('/business/v1/webCreateTextRecord', { late: 1000 })
  await polish(() => button('Term Explanation').click())
  expect(accounts()).toEqual(['MEMBER', 'personal'])
  expect(app.service.speechCloud.requests('aiAssist')).toHaveLength(2)
})

it('speaks before everything has arrived, and stops on the second click', async () => {
  await translate('今天天气很好。'.repeat(20))
  app.service.speechCloud.reply('tts', { frameDelay: 100 })
  const speak = button('Broadcast').first()
  const speech = await store<{ isTTSPlaying: boolean }>(page, 'text-tran-tts')
  const isPlaying = () => speech.evaluate(({ isTTSPlaying }) => isTTSPlaying)
  await speak.click()
  await expect.poll(isPlaying, { timeout: 20_000 }).toBe(true)
  // Counts the sound frames sent so far, 0 before there is a request. A count still growing after
  // playback began proves that it did not wait for the whole.
  const sent = () => app.service.speechCloud.requests('tts')[0]?.frames ?? 0
  const begun = sent()
  await expect.poll(sent).toBeGreaterThan(begun)
  await speak.click()
  // Read once without polling, so playback must have stopped by the time the click returns.
  expect(await isPlaying()).toBe(false)
})

it('turns a like into a dislike with its reasons, for signed-out users too', async () => {
  await translate('你好')
  await button('Like').click()
  await button('Dislike').click()
  await page.getByText('Grammatical Error').click()
  await button('Submit Feedback').dblclick()
  await page.getByText('Submitted. Thank you for your feedback.').waitFor()
  // An array in `toMatchObject` must match in length too, so the dislike has replaced the like
  // instead of adding a second entry.
  expect(app.service.records.feedback()).toMatchObject([
    { fields: { feedbackStatus: 2, feedbackType: 'Grammatical Error', srcText: '你好' } },
  ])
  // One request for the like and one for the dislike; the double click on submit adds no third.
  expect(app.service.requests('/business/v1/webTextFeedback')).toHaveLength(2)
})

it('forgets the page that is left in the middle of a translation', async () => {
  const release = app.service.speechCloud.hold('textTrans')
  await source().fill('今天天气很好。我们去公园散步。')
  await translation().getByText(/\w/).waitFor()
  await button('Document').click()
  await source().waitFor({ state: 'detached' })
  await button('Text').click()
  await source().waitFor()
  // Released only when the page is open again, so that the rest of the old translation would have
  // somewhere to appear wrongly.
  release()
  expect(await source().inputValue()).toBe('')
  expect(await translation().innerText()).toBe('')
  await translate('再见')
  const records = await page.evaluate(() => localStorage.getItem('text-tran-record') ?? '')
  // Exactly one record may exist, so the abandoned text was not saved either.
  expect(JSON.parse(records)).toMatchObject([{ srcText: '再见' }])
})
