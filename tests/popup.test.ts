import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, describe, expect, it } from 'vitest'
import type { DesktopBridge } from '../src/shell/bridge/contract'
import { type App, type LaunchOptions, launch } from './app'
import { reload, signIn, store } from './page-stores'
import { until } from './until'

declare const desktopBridge: DesktopBridge

let app: App
let main: Page
let popup: Page
afterEach(() => app.close())

async function start(options: LaunchOptions = {}) {
  app = await launch(options)
  await openMain()
}

/** A main window that gets the focus later would hide the popup. */
async function openMain() {
  main = await app.window('main')
  await input(main).waitFor()
  await until(async () => expect(await stateOf('main.html')).toMatchObject({ focused: true }))
}

async function restart() {
  await app.restart()
  await openMain()
}

async function openPopup() {
  await main.evaluate(() => desktopBridge.textTranslate.show())
  popup = await app.window('text-translate-window')
  await until(async () =>
    expect(await stateOf('text-translate-window')).toMatchObject({ focused: true }),
  )
  await input(popup).waitFor()
}

const input = (page: Page) => page.getByRole('textbox', { name: 'Enter the text to be translated' })
const translation = (page: Page) => page.locator('[aria-live=polite]')
const stateOf = async (name: string) =>
  (await app.shell.windows()).find(({ url }) => url.includes(`/${name}`))
const requests = () =>
  app.service.speechCloud.requests('textTrans').map(({ envelope }) => envelope.t)
const configFile = () => join(app.userData, 'text-translate-window-config.json')

interface Content {
  isTranslating: boolean
}
async function finish(page: Page) {
  const content = await store<Content>(page, 'text-tran-text-content')
  await until(async () =>
    expect(await content.evaluate(({ isTranslating }) => isTranslating)).toBe(false),
  )
}

interface Records {
  currentRecordId: string | null
  recordList: { recordId: string; srcText: string; targetText: string }[]
}
const recordsOf = async (page: Page) =>
  (await store<Records>(page, 'text-tran-record')).evaluate(({ currentRecordId, recordList }) => ({
    current: recordList.find(({ recordId }) => recordId === currentRecordId)?.srcText,
    texts: recordList.map(({ srcText }) => srcText),
  }))

describe('the text', () => {
  it('loses no letter of quick typing, and is on the page with its translation and its one record', async () => {
    await start()
    await openPopup()
    const text = 'The weather is very good today and we take a walk in the park.'
    await input(popup).pressSequentially(text)
    expect(await input(popup).inputValue()).toBe(text)
    await translation(popup).getByText('公园').waitFor()
    await finish(popup)
    expect(await input(popup).inputValue()).toBe(text)

    await popup.getByRole('button', { name: 'Close' }).click()
    await until(async () => expect(await stateOf('main.html')).toMatchObject({ focused: true }))
    await until(async () => expect((await recordsOf(main)).current).toBe(text))
    expect(await input(main).inputValue()).toBe(text)
    expect(await translation(main).innerText()).toBe(await translation(popup).textContent())
    // The second request follows from the text's own language, which was the target.
    expect(requests()).toEqual([text, text])
    expect((await recordsOf(main)).texts).toEqual([text])

    await input(main).press('End')
    await input(main).pressSequentially(' Hello.')
    await translation(main).getByText('你好').waitFor()
    await finish(main)
    expect((await recordsOf(main)).texts).toEqual([`${text} Hello.`])
    expect(await input(popup).inputValue()).toBe(text)
  })

  it('takes the place of what the page was translating or about to translate', async () => {
    await start()
    await openPopup()
    const release = app.service.speechCloud.hold('textTrans')
    await input(main).fill('今天天气很好。我们去公园散步。晚上一起吃面条。')
    await translation(main).getByText(/\w/).waitFor()
    await input(popup).fill('你好')
    await translation(popup).getByText('Hello').waitFor()
    await finish(popup)
    release()

    // The page still waits for more to be typed, however long the popup takes on a busy machine.
    await main.clock.install()
    await main.clock.pauseAt(Date.now() + 1000)
    await input(main).evaluate((area: HTMLTextAreaElement) => {
      area.value = '再见'
      area.dispatchEvent(new InputEvent('input'))
    })
    await input(popup).fill('谢谢')
    await until(async () => expect(await input(main).inputValue()).toBe('谢谢'))
    await main.clock.resume()
    await translation(popup).getByText(/thank/i).waitFor()
    await finish(popup)
    await until(async () => expect((await recordsOf(main)).current).toBe('谢谢'))
    expect(await translation(main).textContent()).toMatch(/thank/i)
    expect(requests()).toEqual(['今天天气很好。我们去公园散步。晚上一起吃面条。', '你好', '谢谢'])
    expect((await recordsOf(main)).texts).toEqual(['谢谢', '你好'])
  })

  it('leaves the records alone that the page has made since', async () => {
    await start()
    await openPopup()
    await input(popup).fill('你好')
    await until(async () => expect((await recordsOf(main)).texts).toEqual(['你好']))
    await popup.getByRole('button', { name: 'Close' }).click()
    await input(main).fill('')
    await input(main).fill('谢谢')
    await until(async () => expect((await recordsOf(main)).texts).toEqual(['谢谢', '你好']))

    await openPopup()
    await input(popup).fill('')
    await until(async () => expect((await recordsOf(main)).current).toBeUndefined())
    await popup.getByRole('button', { name: 'Close' }).click()
    await until(async () => expect(await stateOf('main.html')).toMatchObject({ focused: true }))
    expect((await recordsOf(main)).texts).toEqual(['谢谢', '你好'])
  })

  it('typed over the whole of another one gets a record of its own', async () => {
    await start()
    await openPopup()
    await input(popup).fill('你好')
    await until(async () => expect((await recordsOf(popup)).texts).toEqual(['你好']))
    await finish(popup)
    await input(popup).press('Control+a')
    await popup.keyboard.insertText('谢谢')
    await until(async () => expect((await recordsOf(popup)).texts).toEqual(['谢谢', '你好']))
  })

  it('is left alone by the words that still arrive for the popup once the user goes on in the page', async () => {
    await start()
    await openPopup()
    const release = app.service.speechCloud.hold('textTrans')
    await input(popup).fill('今天天气很好。我们去公园散步。晚上一起吃面条。')
    await translation(popup).getByText(/\w/).waitFor()
    await popup.getByRole('button', { name: 'Close' }).click()
    await input(main).fill('你好')
    release()
    await finish(popup)
    await translation(main).getByText('Hello').waitFor()
    expect(await input(main).inputValue()).toBe('你好')
    await until(async () => expect((await recordsOf(main)).texts).toHaveLength(2))
  })
})

it('takes its fast mode to the page, which keeps its own to itself', async () => {
  await start()
  await openPopup()
  const models = async () => {
    const contents = [main, popup].map(page =>
      store<{ translateModel: string }>(page, 'text-tran-text-content'),
    )
    const values = contents.map(async content =>
      (await content).evaluate(({ translateModel }) => translateModel),
    )
    return Promise.all(values)
  }
  const toggle = (page: Page) =>
    page.getByRole('button', { name: 'Faster Translation under Speedy Mode' }).click()
  await toggle(popup)
  await until(async () => expect(await models()).toEqual(['normal', 'normal']))
  await popup.getByRole('button', { name: 'Close' }).click()
  await toggle(main)
  await until(async () => expect(await models()).toEqual(['llm', 'normal']))
  await reload(main)
  await until(async () => expect(await models()).toEqual(['llm', 'normal']))
})

it('follows the login of the main window, whose dialog it also uses', async () => {
  await start()
  await openPopup()
  const long = '一'.repeat(1200)
  await input(popup).fill(long)
  // A click would wait until the message stands still, and it soon goes by itself.
  const warning = popup.getByText('Word Limit Reached. Log in for more.')
  await warning.getByRole('button', { name: 'Log in' }).dispatchEvent('click')
  expect((await input(popup).inputValue()).length).toBe(1000)
  await main.getByRole('dialog').getByRole('tab', { name: 'Password' }).waitFor()
  await until(async () => {
    expect(await stateOf('main.html')).toMatchObject({ focused: true })
    expect(await stateOf('text-translate-window')).toMatchObject({ visible: false })
  })

  await signIn(app, main, '13800000001')
  const user = await store<{ isLoggedIn: boolean; logout(): void }>(popup, 'userLogin')
  await until(async () => expect(await user.evaluate(({ isLoggedIn }) => isLoggedIn)).toBe(true))
  await input(popup).fill(long)
  expect((await input(popup).inputValue()).length).toBe(1200)
  await main.evaluate(() => location.reload())
  await input(main).waitFor()
  expect((await input(popup).inputValue()).length).toBe(1200)

  const login = await store<{ logout(): void; expire(): void }>(main, 'userLogin')
  await login.evaluate(user => user.expire())
  await until(async () => expect(await user.evaluate(({ isLoggedIn }) => isLoggedIn)).toBe(false))
  await reload(main)
  await input(main).waitFor()
  app.service.accounts.resendAfter(0)
  await signIn(app, main, '13800000001')
  await until(async () => expect(await user.evaluate(({ isLoggedIn }) => isLoggedIn)).toBe(true))
  expect((await input(popup).inputValue()).length).toBe(1200)
  const next = await store<{ logout(): void }>(main, 'userLogin')
  await next.evaluate(user => user.logout())
  await until(async () => expect(await input(popup).inputValue()).toBe(''))
  await popup.reload()
  expect(await input(popup).inputValue()).toBe('')
})

it('keeps what a user translates from the next one, also in a popup that has crashed meanwhile', async () => {
  await start()
  await signIn(app, main, '13800000001')
  await openPopup()
  await input(popup).fill('你好')
  await until(async () => expect((await recordsOf(main)).texts).toEqual(['你好']))
  await app.shell.crash('text-translate-window')
  const login = await store<{ logout(): void; expire(): void }>(main, 'userLogin')
  await login.evaluate(user => user.logout())
  await signIn(app, main, '13800000011')
  await openPopup()
  const user = await store<{ isLoggedIn: boolean }>(popup, 'userLogin')
  await until(async () => expect(await user.evaluate(({ isLoggedIn }) => isLoggedIn)).toBe(true))
  expect(await input(popup).inputValue()).toBe('')
  expect((await recordsOf(popup)).texts).toEqual([])

  await popup.getByRole('button', { name: 'Close' }).click()
  await input(main).fill('谢谢')
  await translation(main).getByText(/thank/i).waitFor()
  await login.evaluate(user => user.expire())
  await signIn(app, main, '13800000012')
  await until(async () => expect(await input(main).inputValue()).toBe(''))
  expect((await recordsOf(main)).texts).toEqual([])
})

it('translates for the enterprise whose user the main window has signed in meanwhile', async () => {
  await start()
  await openPopup()
  await signIn(app, main, '13800000002')
  const user = await store<{ isEnterpriseAccount: boolean }>(popup, 'userLogin')
  const isEnterprise = () => user.evaluate(({ isEnterpriseAccount }) => isEnterpriseAccount)
  await until(async () => expect(await isEnterprise()).toBe(true))
  await input(popup).fill('你好')
  const created = () => app.service.requests('/business/v1/webCreateTextRecord')
  await until(() => expect(created()).toHaveLength(1))
  expect(created()[0]!.headers['x-workspace-type']).toBe('enterprise')
  const [translated] = app.service.speechCloud.requests('textTrans')
  expect(translated!.envelope).toMatchObject({
    c: { param: { extparam: { enterpriseId: 'ent-1001' } } },
  })
})

it('lets the main window ask for the daily sign-in, once, and goes on translating', async () => {
  await start()
  await openPopup()
  await popup.evaluate(() => {
    localStorage.setItem('translate_trigger_date', new Date().toISOString().slice(0, 10))
    localStorage.setItem('translate_trigger_count', '9')
  })
  await input(popup).fill('你好')
  await main.getByRole('dialog').waitFor()
  await until(async () =>
    expect(await stateOf('text-translate-window')).toMatchObject({ visible: false }),
  )
  await translation(main).getByText('Hello').waitFor()
  await main.keyboard.press('Escape')

  await openPopup()
  await input(popup).fill('谢谢')
  await translation(popup).getByText(/thank/i).waitFor()
  expect(await stateOf('text-translate-window')).toMatchObject({ visible: true })
})

describe.each(['win32', 'darwin'] as const)('the window on %s', system => {
  const margin = system === 'darwin' ? 0 : 40

  it('takes the place of the main window, and gives it back', async () => {
    await start({ system })
    await openPopup()
    await until(async () => expect(await stateOf('main.html')).toMatchObject({ minimized: true }))
    const shown = await stateOf('text-translate-window')
    expect(shown?.bounds).toMatchObject({ y: 36, width: 480 + margin, height: 152 + margin })

    await popup.getByRole('button', { name: 'Automatic' }).click()
    await popup.getByRole('button', { name: 'French' }).waitFor()
    await popup.keyboard.press('Escape')
    await input(popup).waitFor()

    await app.shell.close('text-translate-window')
    await until(async () => {
      expect(await stateOf('main.html')).toMatchObject({ minimized: false, focused: true })
      expect(await stateOf('text-translate-window')).toMatchObject({ visible: false })
    })

    await main.evaluate(() => {
      desktopBridge.textTranslate.show()
      desktopBridge.textTranslate.show()
    })
    await until(async () => {
      expect(await stateOf('main.html')).toMatchObject({ minimized: true })
      expect(await stateOf('text-translate-window')).toMatchObject({ focused: true })
    })
    await main.evaluate(() => desktopBridge.app.focusMainWindow())
    await until(async () =>
      expect(await stateOf('text-translate-window')).toMatchObject({ visible: false }),
    )
    expect(await stateOf('main.html')).toMatchObject({ minimized: false })
  })
})

it('gives the main window back when its page crashes, and opens anew with its text', async () => {
  await start()
  await openPopup()
  app.service.speechCloud.hold('textTrans')
  await input(popup).fill('你好')
  await translation(main).getByText('Hello').waitFor({ state: 'attached' })
  await app.shell.crash('text-translate-window')
  await until(async () => {
    expect(await stateOf('main.html')).toMatchObject({ minimized: false, focused: true })
    expect(await stateOf('text-translate-window')).toBeUndefined()
  })
  // Nobody finishes the translation that the main window was showing.
  await main.getByRole('progressbar').waitFor({ state: 'hidden' })
  await openPopup()
  await translation(popup).getByText('Hello').waitFor()
  expect(await input(popup).inputValue()).toBe('你好')
})

it('remembers its place, but not one on a display that is gone', async () => {
  await start()
  await openPopup()
  const before = (await stateOf('text-translate-window'))!.bounds
  const toolbar = { x: 300, y: 42 }
  await popup.mouse.move(toolbar.x, toolbar.y)
  await popup.mouse.down()
  await popup.mouse.move(toolbar.x - 100, toolbar.y + 50, { steps: 5 })
  await popup.mouse.up()
  await until(() => expect(existsSync(configFile())).toBe(true))
  await until(async () => {
    const { position } = JSON.parse(readFileSync(configFile(), 'utf8'))
    const { x, y } = (await stateOf('text-translate-window'))!.bounds
    expect(position).toEqual({ x, y })
  })
  const moved = (await stateOf('text-translate-window'))!.bounds
  expect(moved.x).toBeLessThan(before.x)

  await restart()
  await openPopup()
  expect((await stateOf('text-translate-window'))!.bounds).toMatchObject({ x: moved.x, y: moved.y })

  writeFileSync(configFile(), JSON.stringify({ position: { x: 9000, y: 880 }, future: 1 }))
  await restart()
  await openPopup()
  // Only the shadow around it may leave the display, also when the popup grows.
  const edges = async () => {
    const { x, y, width, height } = (await stateOf('text-translate-window'))!.bounds
    return { right: x + width, bottom: y + height, height }
  }
  const { height, ...corner } = await edges()
  expect(corner).toEqual({ right: 1620, bottom: 920 })
  await input(popup).fill('Hello.\n'.repeat(12))
  await until(async () => expect((await edges()).height).toBeGreaterThan(height))
  expect(await edges()).toMatchObject(corner)
})
