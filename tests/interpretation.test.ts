/** Realtime interpretation as its user meets it: the page, the floating captions, and what lies between. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Service, startService } from '../service/server'
import { type App, launch } from './app'
import { captureOf } from './capture'
import { signIn, startTask, store } from './page-stores'
import { until } from './until'

/**
 * One service runs for the whole file, while the application and its page are made anew for each
 * test. What a test does to the service therefore outlives it unless it is reset before the next
 * one.
 */
let service: Service
let app: App
let page: Page

beforeAll(async () => {
  // Port 0 lets the operating system pick a free port, so test files running side by side do not
  // fight over one.
  service = await startService({ port: 0 })
})
afterAll(() => service.close())

beforeEach(async () => {
  // The reset comes before the launch, so that the new application meets no steering left by an
  // earlier test, and the tests can count records from zero.
  service.control.reset()
  service.control.accounts.resendAfter(0)
  app = await launch({ service })
  page = await app.window('main')
  await signIn(app, page, '13800000001')
  await page.evaluate(() => {
    location.hash = '/simultaneous-interpretation'
  })
  // Vitest runs a function returned from beforeEach as the cleanup of that test, so the
  // application is closed even when the test fails.
  return () => app.close()
})

/**
 * The name has to match exactly, or "Start" would find "Confirm Start" too. The default for `on`
 * is evaluated at each call, so it is the page of the running test, also after that variable has
 * been given a new window.
 */
const button = (name: string, on = page) => on.getByRole('button', { name, exact: true })
const records = () => service.control.interpretation.records()
/**
 * Finds a window by a part of its address. Without such a window it gives undefined, which is how
 * the tests see that the captions are gone.
 */
const stateOf = async (name: string) =>
  (await app.shell.windows()).find(({ url }) => url.includes(name))

/** Starts from the page, and gives the window with the captions. */
async function interpret() {
  // A click would wait for the window's next frame, and the window makes way at once.
  await button('Start').dispatchEvent('click')
  return app.window('floating-subtitle')
}

/** For half a second after an action its page ignores the next one; a page's timers end in order. */
const unlocked = (on = page) => on.evaluate(() => new Promise(end => setTimeout(end, 600)))

/** A minimised page draws nothing, so nothing can be waited for there but the state itself. */
const shows = (name: string) => until(async () => expect(await button(name).isVisible()).toBe(true))

/**
 * The page is minimised while the captions are up, and a click needs a drawn page. Tests that go
 * on to click in the main window call this first.
 */
const restoreMain = () => page.evaluate(() => desktopBridge!.si.restoreMainWindow())

/**
 * Waits until the newest record is complete, then compares its bytes with all the sound the
 * capture gave. A lost, repeated or misplaced piece fails the comparison. It demands exactly one
 * record, so it does not suit a test that starts twice.
 */
async function expectWholeRecord() {
  await until(() => expect(records().at(-1)?.isComplete).toBe(true))
  expect(records()).toHaveLength(1)
  expect(records()[0]!.sound.equals(captureOf(app).sound())).toBe(true)
}

/** High enough to lie under the cursor, which rests in the middle of the screen. */
const makeSubtitlesHigh = () =>
  writeFileSync(
    join(app.userData, 'floating-subtitle-config.json'),
    JSON.stringify({ width: 720, height: 500 }),
  )

it('gives way to growing captions, and comes back with their record when they end', async () => {
  makeSubtitlesHigh()
  // What the captions do without is no news there.
  service.control.next('/business/v1/enterprise/info', { drop: 'before' })
  const subtitles = await interpret()
  await subtitles.getByText('Good morning').waitFor()
  // Checked only after the first words are there, when the captions have been drawn and a message
  // about the failed request would have had its chance to show.
  expect(await subtitles.locator('.el-message').count()).toBe(0)
  await subtitles.getByText(/Good morning, everyone.*coming/).waitFor()
  await subtitles.getByText('大家早上好').waitFor()
  expect(await stateOf('main')).toMatchObject({ minimized: true })

  // The click is made in the captions and its effect awaited in the main page, which shows that
  // both windows follow the same state.
  await button('Pause', subtitles).click()
  await shows('Resume')
  // Without this wait the next click could fall into the half second in which the captions ignore
  // it, and the test would hang on a button that did not change.
  await unlocked(subtitles)
  await button('Resume', subtitles).click()
  await shows('Pause')

  // Pressing the button named "Bilingual" leaves only the translation: the original words
  // disappear, and the page has to show "Translation" as the chosen mode.
  await button('Bilingual', subtitles).click()
  await subtitles.getByText('Good morning').waitFor({ state: 'hidden' })
  await until(async () =>
    expect(await page.getByRole('radio', { name: 'Translation', checked: true }).count()).toBe(1),
  )

  await unlocked(subtitles)
  // The window may be gone before the click has returned.
  await button('End', subtitles)
    .click()
    .catch(() => {})
  await until(async () => expect(await page.getByText('Record saved to "Records"').count()).toBe(1))
  await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: false }))
  await until(async () => expect(await stateOf('floating-subtitle')).toBeUndefined())
  await expectWholeRecord()
})

it('begins and ends by keyboard alone, its tools beside the largest words', async () => {
  // The size is changed in the live store before the start, so the captions open with the large
  // words already.
  const interpretation = await store<{ subtitle: { fontSize: number } }>(
    page,
    'simultaneous-interpretation',
  )
  await interpretation.evaluate(({ subtitle }) => {
    subtitle.fontSize = 32
  })
  await button('Start').focus()
  await page.keyboard.press('Enter')
  const subtitles = await app.window('floating-subtitle')
  await subtitles.getByText('大家早上好').waitFor()
  const tools = subtitles.getByRole('toolbar')
  // The first Tab brings the tools, Escape removes them, and the second Tab has to bring them back
  // with the focus on End. The original words must stay visible beside the tools even at size 32.
  await subtitles.keyboard.press('Tab')
  await tools.waitFor()
  expect(await subtitles.locator('.source').isVisible()).toBe(true)
  await subtitles.keyboard.press('Escape')
  await tools.waitFor({ state: 'detached' })
  await subtitles.keyboard.press('Tab')
  await subtitles.locator('[aria-label=End]:focus').waitFor()
  // The window may be gone before the key is up.
  await subtitles.keyboard.press('Enter').catch(() => {})
  await expectWholeRecord()
  // With the captions gone, the focus has to be back on the button the user began with, or the
  // keyboard would have no place to go on from.
  await page.locator('button:focus', { hasText: 'Start' }).waitFor()
})

// Each row gives the words for the title, the settings of the capture, and the message expected.
// The message may be a string or a pattern, as getByText takes both.
it.each([
  ['the capture does not start', { startCode: 7 }, 'Recording failed to start (code=7)'],
  ['the microphone is forbidden', { permission: 0, grants: false }, /^Microphone access is denied/],
])('says why when %s, and starts the next time', async (_, settings, reason) => {
  captureOf(app).set(settings)
  await button('Start').click()
  await page.getByText(reason).waitFor()
  expect(await stateOf('floating-subtitle')).toBeUndefined()

  // Empty settings take the fault away, so the second start shows that the first failure left
  // nothing behind that blocks a new one.
  captureOf(app).set({})
  await unlocked()
  await interpret()
  await shows('Pause')
})

it('tells in the captions why no more come, ends cleanly, and starts the next time', async () => {
  // The service answers with 503 before any start, so the first attempt meets the refusals from
  // its very beginning.
  service.control.next('/interpretation', { status: 503 }, 6)
  const subtitles = await interpret()
  await subtitles.getByText('Network error. Please check connection and retry').waitFor()
  await shows('Resume')
  await restoreMain()
  await button('End').click()
  await button('Start').waitFor()
  await unlocked()
  await interpret()
  // Two starts have to leave two records here, which is why the check for one whole record is not
  // used.
  await until(() => expect(records()).toHaveLength(2))
  await shows('Pause')
})

it('goes on unharmed when the service refuses the end of the one before', async () => {
  const first = await interpret()
  await first.getByText('Good morning').waitFor()
  await restoreMain()
  await button('Pause').click()
  await unlocked()
  // It no longer knows the record, and says so late.
  service.control.reset()
  // The hold keeps back the answer to the end of the first interpretation, and calling what it
  // returns lets that answer go. It has to be in place before End is pressed, or the refusal would
  // arrive before the second one has begun.
  const refuse = service.control.hold('/interpretation')
  await button('End').click()
  await unlocked()
  const second = await interpret()
  // The reset emptied the records, so the one counted here belongs to the second interpretation.
  // Only when it exists is the late refusal released, so that the refusal meets a running
  // successor.
  await until(() => expect(records()).toHaveLength(1))
  refuse()
  await until(async () =>
    expect(await page.getByText('Interpretation is interrupted (408011)').count()).toBe(1),
  )
  // The page tells of the refusal, but the captions of the second interpretation must not, since
  // it is not the one refused. Pausing and resuming it afterwards shows that it still obeys.
  expect(await second.getByRole('alert').count()).toBe(0)
  await restoreMain()
  await button('Pause').click()
  await unlocked()
  await button('Resume').click()
  await button('Pause').waitFor()
})

it('says so while the service refuses the sound', async () => {
  // With nothing to say by itself, the service sends only what the test tells it, so no ordinary
  // caption can clear the refusal too early.
  service.control.interpretation.say([])
  const subtitles = await interpret()
  // A record shows that the interpretation has reached the service. Before that there would be
  // nobody to tell the refusal to.
  await until(() => expect(records()).toHaveLength(1))
  const { tell } = service.control.interpretation
  tell({ t: 'ctr', c: '010003' })
  const refusal = subtitles.getByText('Interpretation is interrupted (010003)')
  await refusal.waitFor()
  // An ordinary result means that the sound is accepted again, so it has to take the message away
  // without any action of the user.
  tell({ t: 'iat', r: 'Good morning.', pgs: 'true', iatresulttime: [0, 1000] })
  await refusal.waitFor({ state: 'hidden' })
})

it('says so in captions that open after the refusal', async () => {
  service.control.interpretation.say([])
  // The helper is not used, because it returns only with the window. Here the refusal has to be
  // sent as soon as the record exists, and the window is asked for afterwards.
  await button('Start').dispatchEvent('click')
  await until(() => expect(records()).toHaveLength(1))
  service.control.interpretation.tell({ t: 'ctr', c: '010003' })
  const subtitles = await app.window('floating-subtitle')
  await subtitles.getByText('Interpretation is interrupted (010003)').waitFor()
})

it('takes its captions away when it ends under a crashed page', async () => {
  const subtitles = await interpret()
  await until(() => expect(records()).toHaveLength(1))
  // The page that began the interpretation can no longer help to end it. The stop has to come from
  // the captions, and their window still has to be closed.
  await app.shell.crash('main')
  // The window may be gone before the call has returned.
  await subtitles.evaluate(() => void desktopBridge!.recorder.stop()).catch(() => {})
  await until(async () => expect(await stateOf('floating-subtitle')).toBeUndefined())
})

it('ends with a complete record when the login has expired', async () => {
  const subtitles = await interpret()
  await subtitles.getByText('Good morning').waitFor()
  // The login ends on both sides: first at the service, then in the store of the page. What was
  // recorded up to then must still arrive whole.
  app.service.accounts.expire('13800000001')
  const user = await store<{ expire(): void }>(page, 'userLogin')
  await user.evaluate(user => user.expire())
  await expectWholeRecord()
})

it('comes back and says why when the service no longer knows the login', async () => {
  const subtitles = await interpret()
  await subtitles.getByText('Good morning').waitFor()
  app.service.accounts.expire('13800000001')
  // Dropping the newest connection makes the application turn to the service again, and only then
  // does it learn that the login is no longer known.
  service.control.sockets('/interpretation').at(-1)!.drop()
  await until(async () =>
    expect(await page.getByText('Login information expired. Log in again.').count()).toBe(1),
  )
  await until(() => expect(page.url()).toContain('#/text-translate'))
  await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: false }))
  await until(async () => expect(await stateOf('floating-subtitle')).toBeUndefined())
  const capture = captureOf(app)
  // The last call to the capture has to be its stop, or the microphone would go on recording for a
  // user who has been sent away.
  await until(() => expect(capture.calls().at(-1)?.operation).toBe('stopRecord'))
})

it('comes back and says why when its captions learn first that the login has run out', async () => {
  // The held answer carries the refusal of the login. It is released only after the captions show
  // words, so they learn of the expiry while the main page still knows nothing.
  const refuse = service.control.hold('/business/v1/enterprise/info', { code: '999997' })
  const subtitles = await interpret()
  await subtitles.getByText('Good morning').waitFor()
  app.service.accounts.expire('13800000001')
  refuse()
  await until(async () =>
    expect(await page.getByText('Login information expired. Log in again.').count()).toBe(1),
  )
  await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: false }))
})

// Both rows end a paused interpretation with an expired login. The name is more than a title: the
// last check uses it to tell which outcome to expect.
it.each([
  ['end', () => button('End').click()],
  [
    'sign-out, which leaves nothing of its user',
    async () => {
      await button('13800000001').click()
      await page.getByText('Log out').click()
    },
  ],
])('says so when the login has run out in a pause before the %s', async (name, end) => {
  const subtitles = await interpret()
  await subtitles.getByText('Good morning').waitFor()
  await restoreMain()
  await button('Pause').click()
  await unlocked()
  app.service.accounts.expire('13800000001')
  await end()
  await page.getByText('Login information expired. Log in again.').waitFor()
  await button('Log in/Register').waitFor()
  const user = await store<{ owner: string }>(page, 'userLogin')
  const isForgotten = () => user.evaluate(({ owner }) => owner === '')
  // For "end" the comparison gives false, so the owner must still be remembered; for the sign-out
  // it gives true, so the owner must be empty.
  await until(async () => expect(await isForgotten()).toBe(name !== 'end'))
})

it('goes on under a page that is loaded again', async () => {
  const subtitles = await interpret()
  // Waiting for the later words lets some time pass, so that the clock checked after the reload
  // cannot rightly read 00:00.
  await subtitles.getByText(/coming/).waitFor()
  await restoreMain()
  await page.reload()
  await shows('Pause')
  expect(await page.locator('time').textContent()).not.toBe('00:00')
  // The new captions page has seen none of the earlier results, yet must show them. The words have
  // to be kept outside the page that draws them.
  await subtitles.reload()
  await subtitles.getByText('Good morning').waitFor()
  await button('End').click()
  await expectWholeRecord()
})

// "begun" signs out while the interpretation runs, "ended" while its end still waits for the
// service. In both cases the login button may appear only with the record whole.
it.each(['begun', 'ended'])('ends before another account can be used, when just %s', async last => {
  const subtitles = await interpret()
  await subtitles.getByText('Good morning').waitFor()
  await restoreMain()
  // Does nothing for "begun", so the common steps below can call it in either case. For "ended" it
  // becomes the release of the held answer.
  let reach = () => {}
  if (last === 'ended') {
    await button('Pause').click()
    await unlocked()
    reach = service.control.hold('/interpretation')
    await button('End').click()
    await unlocked()
  }
  await button('13800000001').click()
  await page.getByText('Log out').click()
  await unlocked()
  reach()
  await button('Log in/Register').waitFor()
  await expectWholeRecord()
})

it('leaves nobody signed in whose window is closed during the sign-out', async () => {
  const subtitles = await interpret()
  await subtitles.getByText('Good morning').waitFor()
  await restoreMain()
  await button('13800000001').click()
  await page.getByText('Log out').click()
  // The window is closed without waiting for the sign-out. The application must exit all the same,
  // and after the restart the user must be signed out.
  await page.evaluate(() => desktopBridge!.window.close())
  await app.exited
  await app.restart()
  // The restart opens a new window, so the shared variable has to be replaced before the helpers
  // use it again.
  page = await app.window('main')
  await button('Log in/Register').waitFor()
})

it('takes the place of another task only when the user agrees', async () => {
  // The listener is set before anything can stop the task, since it sees only messages that come
  // after it. Cancel must leave the task alone, and Confirm Start must stop it.
  const stopped = page.waitForEvent('console', message => message.text().includes('stopped: user'))
  await startTask(page)
  await button('Start').click()
  await button('Cancel').click()
  await button('Start').waitFor()
  await button('Start').click()
  await button('Confirm Start').click()
  await stopped
  await shows('Pause')
})

it('leaves whoever has scrolled back where they read, while the other block follows', async () => {
  makeSubtitlesHigh()
  service.control.interpretation.say([])
  const subtitles = await interpret()
  // Kept outside the helper, so the second call goes on where the first stopped: 60 turns give
  // sentences 0 to 59, the next 20 give 60 to 79.
  let count = 0
  async function speak(turns: number) {
    for (let turn = 0; turn < turns; turn++, count++) {
      // Each sentence takes two seconds and is followed by one of silence, so number 2 lasts from
      // 6000 to 8000. The original and its translation carry the same times.
      const times = [count * 3000, count * 3000 + 2000]
      const { tell } = service.control.interpretation
      tell({
        t: 'iat',
        r: `Sentence ${count}.`,
        pgs: 'true',
        segmentstart: true,
        iatresulttime: times,
      })
      tell({ t: 'its', r: `第${count}句。`, pgs: 'true', itsrinfo: { itsreqtim: times } })
    }
    await subtitles.getByText(`第${count - 1}句`).waitFor()
  }
  await until(() => expect(records()).toHaveLength(1))
  await speak(60)
  const [source, target] = [subtitles.locator('.source'), subtitles.locator('.target')]
  // The height still hidden below the visible part: 0 at the very end, and larger the further the
  // reader has scrolled back.
  const distance = (block: typeof source) =>
    block.evaluate(
      ({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight,
    )
  await until(async () => expect(await distance(source)).toBeLessThan(8))

  // Only the block with the original is scrolled back. After 20 more sentences its position must
  // be exactly the same, while the translation is at its end again.
  await source.evaluate(block => block.scrollTo(0, block.scrollTop - 300))
  await subtitles.waitForTimeout(200)
  const top = await source.evaluate(block => block.scrollTop)
  await speak(20)
  await until(async () => expect(await distance(target)).toBeLessThan(8))
  expect(await source.evaluate(block => block.scrollTop)).toBe(top)
})

it('starts from the floating ball over any page, with one capture', async () => {
  await page.evaluate(() => {
    location.hash = '/text-translate'
  })
  await page.getByRole('textbox').waitFor()
  await page.evaluate(() => desktopBridge!.floatingBall.invoke('openSi'))
  const subtitles = await app.window('floating-subtitle')
  await subtitles.getByText('Good morning').waitFor()
  // Counts the starts of the capture, not the windows, because a second capture would not be seen
  // in the captions.
  const starts = captureOf(app)
    .calls()
    .filter(({ operation }) => operation === 'startRecord')
  expect(starts).toHaveLength(1)
})

it('asks in sight whether another task may end for a start from the floating ball', async () => {
  await startTask(page)
  // A question in a minimised window would go unseen. The window has to come back by itself before
  // Cancel can be clicked.
  await page.evaluate(() => desktopBridge!.window.minimize())
  await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: true }))
  await page.evaluate(() => desktopBridge!.floatingBall.invoke('openSi'))
  await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: false }))
  await button('Cancel').click()
})
