/** AI interpretation with the earbuds as its user meets it: the page, its dialogs and the floating window. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { conversation } from '../native/stand-ins/conversation'
import { type Service, startService } from '../service/server'
import { type App, launch } from './app'
import { headsetOf } from './headset'
import { minimize, signIn, startTask } from './page-stores'
import { until } from './until'

const PHONE = '13800000001'

let service: Service
let app: App
let page: Page
let headset: ReturnType<typeof headsetOf>

beforeAll(async () => {
  service = await startService({ port: 0 })
})
afterAll(() => service?.close())

beforeEach(async () => {
  service.control.reset()
  service.control.accounts.resendAfter(0)
  app = await launch({ service, headset: true })
  headset = headsetOf(app)
  await signIn(app, await app.window('main'), PHONE)
  await open()
  return () => app.close()
})

const button = (name: string | RegExp, on = page) => on.getByRole('button', { name, exact: true })
const shown = (text: string, on = page) => on.getByText(text, { exact: true }).waitFor()
const floatingWindows = async () =>
  (await app.shell.windows()).filter(({ url }) => url.includes('ai-simul-floating'))

async function open() {
  page = await app.window('main')
  await page.evaluate(() => {
    location.hash = '/ai-simultaneous-interpretation'
  })
}

async function start() {
  await button('Start').click()
  return app.window('ai-simul-floating')
}

it('shows what both say, here and above other windows, and keeps it', async () => {
  // Above other windows only the latest words stay: nobody speaks before that one is open.
  headset.set({ isInMeeting: false })
  const floating = await start()
  headset.set({})
  const [first, second] = conversation
  const words = [first, second].map(said => said!.translation)
  await Promise.all([page, floating].flatMap(window => words.map(text => shown(text, window))))

  // Under the cursor, which rests in the middle of the screen.
  await floating.evaluate(() => moveTo(screen.width / 2 - 100, screen.height / 2 - 60))
  await until(async () => {
    const { y, height } = (await floating.getByRole('toolbar').boundingBox())!
    const turn = await floating.getByRole('region', { name: 'Other' }).boundingBox()
    expect(turn!.y).toBe(y + height)
  })

  await button('Pause or resume').click()
  // Until it is paused there is but one, for listening.
  await button('Settings').nth(1).click()
  await page.getByRole('radiogroup', { name: 'Display content' }).getByText('Our').click()
  await floating.getByRole('region', { name: 'Other' }).waitFor({ state: 'detached' })
  await shown(second!.translation, floating)
  await page.keyboard.press('Escape')

  await button('Stop').click()
  await shown('The session was saved to history')
  await until(async () => expect(await floatingWindows()).toEqual([]))
  await button('History').click()
  await page.getByText(first!.text).first().waitFor()
})

it('opens one floating window, again where it was left, and leads from it to the settings', async () => {
  const floating = await start()
  await until(async () => expect(await floatingWindows()).toMatchObject([{ visible: true }]))
  const place = { x: 200, y: 150, width: 500, height: 220 }
  await floating.evaluate(({ x, y, width, height }) => {
    moveTo(x, y)
    resizeTo(width, height)
  }, place)
  const kept = join(app.userData, 'ai-simul-floating-window.json')
  await until(() => expect(JSON.parse(readFileSync(kept, 'utf8'))).toEqual(place))
  await button('Turn floating window mode on/off', floating).dispatchEvent('click')
  await until(async () => expect(await floatingWindows()).toEqual([]))
  await button('Stop').click()
  await button('Start').waitFor()

  await app.restart()
  await shown(PHONE, await app.window('main'))
  await open()
  await button('Swap languages').click()
  await start()
  await page.evaluate(() => {
    const options = { displayLanguage: 'bilingual', displayContent: 'bilingual' } as const
    const { openFloatingWindow } = desktopBridge!.aiSimultaneousInterpretation
    return Promise.all([openFloatingWindow(options), openFloatingWindow(options)])
  })
  expect(await floatingWindows()).toMatchObject([{ bounds: place }])
  await page.reload()
  await page
    .getByRole('button', { name: 'Turn floating window mode on/off', pressed: true })
    .waitFor()
  await button('Other: Chinese').waitFor()

  await page.evaluate(() => {
    location.hash = '/text-translate'
  })
  await button('Stop').waitFor({ state: 'hidden' })
  const again = await app.window('ai-simul-floating')
  await button('Settings', again).dispatchEvent('click')
  await page.getByRole('radiogroup', { name: 'Other side' }).waitFor()
})

it('ends a session with its floating window when the main page has crashed for good', async () => {
  const words = (await start()).getByRole('region', { name: 'Other' })
  const goOn = async () => {
    const last = await words.textContent()
    await until(async () => expect(await words.textContent()).not.toBe(last))
  }
  await goOn()
  await app.shell.crash('main')
  await app.shell.crash('main')
  await goOn()
  await app.shell.close('ai-simul-floating')
  const records = () => service.control.conversations.records()
  await until(() => expect(records().map(({ isComplete }) => isComplete)).toEqual([true, true]))
})

it('lets a session go on whose earbuds were lost in a pause and have come back', async () => {
  await start()
  await button('Pause or resume').click()
  await button('Pause or resume').waitFor()
  await headset.set({ isInReach: false })
  const dialog = page.getByRole('dialog', { name: 'Vessla Buds disconnected' })
  await dialog.waitFor()
  expect(await floatingWindows()).toEqual([])
  await headset.set({})
  await dialog.waitFor({ state: 'hidden' })
  await button('Pause or resume').click()
  // The pause may have cut the first sentence in two.
  await shown(conversation[1]!.translation)
})

it('names the earbud that a pause began with, also when it is back before the pause is complete', async () => {
  await start()
  await button('Settings').first().click()
  const panel = page.getByRole('radiogroup', { name: 'Other side' })
  await panel.waitFor()
  const snapshot = () =>
    page.evaluate(() => desktopBridge!.aiSimultaneousInterpretation.getSnapshot())
  headset.set({ right: false, slow: { 'recorder.pause': 3000 } })
  await until(async () => expect((await snapshot()).status).toBe('pausing'))
  headset.set({})
  const dialog = page.getByRole('dialog', { name: 'Right earbud disconnected' })
  await dialog.waitFor()
  await panel.waitFor({ state: 'hidden' })
  expect((await snapshot()).canResume).toBe(true)
  headset.set({ isInReach: false })
  await page.getByRole('dialog', { name: 'Vessla Buds disconnected' }).waitFor()
  await dialog.waitFor({ state: 'hidden' })
})

it('keeps the words when the network is lost, and tells of microphones that stay open', async () => {
  await start()
  await shown(conversation[0]!.translation)
  service.control.conversations.stall('local')
  service.control.conversations.stall('remote')
  await page.context().setOffline(true)
  await shown('Network error. Please check connection and retry')
  await page.context().setOffline(false)
  await button('Pause or resume').click()
  // The break may have cut the second sentence in two.
  await shown(conversation[2]!.translation)
  await shown(conversation[0]!.translation)

  headset.set({ failing: ['recorder.stop'] })
  await button('Stop').click()
  const notice = page.getByText('The earbuds are still listening.')
  await notice.waitFor()
  headset.set({})
  await notice.waitFor({ state: 'hidden' })
})

it('can be stopped while the service does not answer its start', async () => {
  service.control.next('/earphoneisttrans/trans', { silent: true }, 2)
  await button('Start').click()
  await button('Stop').click()
  await button('Start').waitFor()
})

it('is in reach of a page that has never seen its earbuds, and says so while it connects again', async () => {
  service.control.conversations.say([])
  headset.set({ isInMeeting: false })
  await start()
  headset.set({ isInMeeting: false, isInReach: false })
  await page.reload()
  await button('Stop').waitFor()

  headset.set({})
  await button('Pause or resume').waitFor()
  await until(() => expect(service.control.conversations.records()).toHaveLength(2))
  service.control.conversations.drop('local')
  await shown('Reconnecting…')
  await button('Stop').click()
  await button('Start').waitFor()
})

it('says why nothing begins with the meeting when the login has run out meanwhile', async () => {
  headset.set({ isInMeeting: false })
  await start()
  minimize(page)
  const isInSight = async () =>
    (await app.shell.windows()).find(({ url }) => url.includes('main'))!.visible
  await until(async () => expect(await isInSight()).toBe(false))
  service.control.accounts.expire(PHONE)
  headset.set({ isInMeeting: true })
  await shown('Login information expired. Log in again.')
  await until(async () => expect(await isInSight()).toBe(true))
  await until(async () => expect(await floatingWindows()).toEqual([]))
})

it('takes the place of another live task, and gives way to one', async () => {
  await startTask(page)
  await button('Start').click()
  await button('Confirm Start').click()
  await app.window('ai-simul-floating')

  await page.evaluate(() => {
    location.hash = '/simultaneous-interpretation'
  })
  await button('Start').click()
  await button('Confirm Start').dispatchEvent('click')
  await app.window('floating-subtitle')
  expect(await floatingWindows()).toEqual([])
})
