/** The floating window of the captions, and what becomes of a recording without it. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Service, startService } from '../service/server'
import type { Login } from '../service/speech-cloud/page-client'
import { type App, launch } from './app'
import { captureOf, startOptions } from './capture'
import { until } from './until'

let service: Service
let login: Login
let app: App
let page: Page

beforeAll(async () => {
  service = await startService({ port: 0 })
  login = service.control.accounts.signIn('13800000001')
  app = await launch({ service })
  page = await app.window('main')
  // A page that is minimised while it still loads may stand still until its window comes back.
  await page.waitForLoadState('networkidle')
})
beforeEach(() => service.control.reset())
afterAll(async () => {
  await app.close()
  await service.close()
})

const start = () =>
  page.evaluate(options => desktopBridge!.recorder.start(options), startOptions(service, login))
const records = () => service.control.interpretation.records()
/**
 * Finds the captions by their address, so an empty list means that no such window exists, not that
 * it is hidden.
 */
const subtitles = async () =>
  (await app.shell.windows()).filter(({ url }) => url.includes('floating-subtitle'))

/**
 * Waits until the newest record has grown by more than 16,000 bytes. From 40,000 bytes, say, it
 * has to pass 56,000. Without a record the count starts at 0.
 */
async function recordForAWhile() {
  const before = records().at(-1)?.sound.length ?? 0
  await until(() => expect(records().at(-1)?.sound.length).toBeGreaterThan(before + 16_000))
}

/** Records with captions. */
async function open() {
  // The recording has to run before its captions are asked for, since captions without a recording
  // don't stay. Two requests in a row must still give one window, as the expected list has a
  // single entry.
  await start()
  await page.evaluate(() => {
    desktopBridge!.si.openFloating()
    desktopBridge!.si.openFloating()
  })
  await until(async () => expect(await subtitles()).toMatchObject([{ visible: true }]))
}

it('opens once above the bottom of the screen, in its last size as far as that is possible', async () => {
  const file = join(app.userData, 'floating-subtitle-config.json')
  // Both saved values are too small, so the window gets 360 by 140 instead.
  writeFileSync(file, JSON.stringify({ width: 100, height: 0 }))
  await open()
  const [window] = await subtitles()
  expect(window!.bounds).toMatchObject({ width: 360, height: 140 })
  const subtitle = await app.window('floating-subtitle')
  // What is left of the usable height below the window is a gap of 60 pixels.
  expect(await subtitle.evaluate(() => screen.availHeight - screenY - outerHeight)).toBe(60)
  await until(async () =>
    expect((await app.shell.windows()).find(({ url }) => url.includes('main'))?.minimized).toBe(
      true,
    ),
  )
  await page.evaluate(() => desktopBridge!.si.closeFloating())
  await until(async () => expect(await subtitles()).toEqual([]))

  // The last display was larger.
  writeFileSync(file, JSON.stringify({ width: 3200, height: 140 }))
  await open()
  // A saved width of 3200 is cut to the 1600 available, starting at the left edge. The height of
  // 140 fits and stays.
  expect((await subtitles())[0]!.bounds).toMatchObject({ x: 0, width: 1600, height: 140 })

  // The recording has ended before its captions were asked for.
  await page.evaluate(async () => {
    await desktopBridge!.recorder.stop()
    desktopBridge!.si.openFloating()
  })
  await until(async () => expect(await subtitles()).toEqual([]))
})

it('takes its recording with it, but not the next one', async () => {
  await open()
  await recordForAWhile()
  await page.evaluate(
    options => {
      const { recorder, si } = desktopBridge!
      // Closing the captions ends their recording, and the next one starts in the same task. The
      // window that is still closing must not end the new recording as well.
      si.closeFloating()
      void recorder.start(options).then(() => si.openFloating())
    },
    startOptions(service, login),
  )
  await until(() => expect(records()).toHaveLength(2))
  await until(async () => expect(await subtitles()).toMatchObject([{ visible: true }]))
  await recordForAWhile()
  expect(records().map(({ isComplete }) => isComplete)).toEqual([true, false])

  // A crash of the captions counts like closing them: the recording is completed, and the
  // minimised main window comes back.
  await app.shell.crash('floating-subtitle')
  await until(() => expect(records()[1]!.isComplete).toBe(true))
  await until(async () =>
    expect(await app.shell.windows()).toMatchObject([{ visible: true, minimized: false }]),
  )
})

it('stays while the user is asked whether to quit, but not without a recording', async () => {
  await open()
  await recordForAWhile()
  await app.shell.quit()
  await page.getByRole('dialog').waitFor()
  // While the question is open, closing the captions has no effect. The sound that keeps growing
  // shows that the recording goes on too.
  await app.shell.close('floating-subtitle')
  await recordForAWhile()
  expect(await subtitles()).toMatchObject([{ visible: true }])

  // The captions' own button ends both.
  await page.evaluate(async () => {
    await desktopBridge!.recorder.stop()
    desktopBridge!.si.closeFloating()
  })
  await until(async () => expect(await subtitles()).toEqual([]))
  // Takes back the quit, because the next test uses the same application.
  await page.evaluate(() => desktopBridge!.activeTask.cancelClose())
  expect(records()).toMatchObject([{ isComplete: true }])
})

it('shows a recording after the main page has gone for good, until the quit completes it', async () => {
  await open()
  // It is brought back once.
  await app.shell.crash('main')
  // After the second crash no main page is left, so the sound has to keep flowing without it.
  // Nobody can be asked about the quit either, and it goes through at once. This ends the shared
  // application, so the test has to stay the last.
  await app.shell.crash('main')
  await recordForAWhile()
  await app.shell.quit()
  expect(await app.exited).toBe(0)
  expect(records()).toMatchObject([{ isComplete: true }])
  const { sound } = records()[0]!
  // Compares the record with the equally long end of all captured sound. The capture goes back to
  // earlier recordings, and a quit that lost the last bytes would shift the two against each
  // other.
  expect(sound.equals(captureOf(app).sound().subarray(-sound.length))).toBe(true)
})
