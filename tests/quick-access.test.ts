/** The global shortcuts, the floating ball and the tray as their users meet them. */
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, it } from 'vitest'
import type { DesktopBridge, ShortcutAction } from '../src/shell/bridge/contract'
import { type App, launch } from './app'
import { signIn, startTask } from './page-stores'
import { until } from './until'

declare const desktopBridge: DesktopBridge

let app: App
afterEach(() => app?.close())

const stateOf = async (name: string) =>
  (await app.shell.windows()).find(({ url }) => url.includes(`/${name}.html`))
const path = (page: Page) => new URL(page.url()).hash.slice(1)

async function openMain() {
  const page = await app.window('main')
  await page.getByRole('button', { name: 'Text', exact: true }).waitFor()
  return page
}

async function openSettings() {
  const page = await openMain()
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Shortcut Settings' }).click()
  return page.getByRole('dialog', { name: 'Shortcut Settings' })
}

it('keeps the shortcuts that were recorded, and says which of two equal ones does not work', async () => {
  app = await launch()
  let dialog = await openSettings()
  const keyboard = dialog.page().keyboard

  await dialog.getByRole('button', { name: 'Open Client' }).click()
  // Elsewhere it would load the page anew.
  await keyboard.press('Control+R')
  await dialog.getByText('Ctrl+R').waitFor()
  await keyboard.press('Control+Shift+K')
  await dialog.getByText('Ctrl+Shift+K').waitFor()
  await dialog.getByRole('button', { name: 'Open Simultaneous' }).click()
  await keyboard.press('Control+Shift+K')
  await dialog.getByText('Ctrl+Shift+K Open Simultaneous registration failed').waitFor()
  await keyboard.press('Backspace')
  await dialog.getByText('registration failed').waitFor({ state: 'hidden' })
  // A combination in use can be typed: its action doesn't run meanwhile.
  await expect(app.shell.press('Control+Shift+K')).rejects.toThrow('Nothing listens')
  await keyboard.press('Shift+Tab')
  const focused = dialog.locator('button:focus')
  expect(await focused.getAttribute('aria-label')).toBe('Open Client Ctrl+Shift+K')

  await keyboard.press('Escape')
  expect(await dialog.isVisible()).toBe(true)
  await keyboard.press('Escape')
  await dialog.waitFor({ state: 'hidden' })

  for (const isRestarted of [false, true]) {
    if (isRestarted) await app.restart()
    const page = await openMain()
    await page.evaluate(() => desktopBridge.window.minimize())
    await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: true }))
    await app.shell.press('Control+Shift+K')
    await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: false }))
  }

  dialog = await openSettings()
  await dialog.getByText('Press shortcut').waitFor()
  await dialog.getByRole('button', { name: 'Restore defaults' }).click()
  await dialog.getByText('Ctrl+Alt+S').waitFor()
})

it('registers shortcuts that it can not keep, and says so', async () => {
  app = await launch({ system: 'darwin' })
  const page = await openMain()
  mkdirSync(join(app.userData, 'shortcut-config.json'))
  const answers = await page.evaluate(async () => {
    const { saveConfig, resetConfig, getRegistrationStatus } = desktopBridge.shortcut
    const shortcuts = { openClient: 'F2', pauseSi: 'F2', stopSi: 'Control+Nothing' }
    const saved = await saveConfig({ version: 1, shortcuts })
    return [saved.ok, (await resetConfig()).ok, (await getRegistrationStatus()).status]
  })
  expect(answers).toEqual([
    false,
    false,
    {
      openClient: 'ok',
      openSi: 'unset',
      pauseSi: 'failed',
      stopSi: 'failed',
      screenshotTranslate: 'unset',
    },
  ])
})

it.each(['openClient', 'screenshotTranslate'])(
  'brings back a main page that has crashed for good when it is needed for %s',
  async action => {
    app = await launch()
    const page = await openMain()
    const pageStarts = () => app.service.requests('/business/v1/langName').length
    await page.evaluate(async action => {
      await desktopBridge.shortcut.saveConfig({ version: 1, shortcuts: { [action]: 'F2' } })
      desktopBridge.window.minimize()
    }, action)
    for (const count of [1, 2]) {
      await until(() => expect(pageStarts()).toBe(count))
      await app.shell.crash('main')
    }
    await until(() => expect(app.output).toContain('crashed again'))
    await app.shell.press('F2')
    await until(() => expect(pageStarts()).toBe(3))
  },
)

const rows = (panel: Page) => panel.getByRole('menuitem').allTextContents()

it('opens the panel anew after its page has crashed', async () => {
  app = await launch({ floatingBall: true })
  await openMain()
  await (await app.window('floating-ball-panel')).getByRole('menuitem').first().waitFor()
  await app.shell.crash('floating-ball-panel')
  await (await app.window('floating-ball')).getByRole('img').click()
  await (await app.window('floating-ball-panel')).getByRole('menuitem').first().waitFor()
  await until(async () =>
    expect(await stateOf('floating-ball-panel')).toMatchObject({ focused: true }),
  )
})

it('offers its actions beside the floating ball', async () => {
  app = await launch({ floatingBall: true })
  const main = await openMain()
  const ball = await app.window('floating-ball')
  const panel = await app.window('floating-ball-panel')
  const place = async () => (await stateOf('floating-ball'))!.bounds
  const isOpen = async () =>
    (await panel.evaluate(() => document.hasFocus())) &&
    (await stateOf('floating-ball-panel'))!.focused

  const first = await place()
  await ball.evaluate(() => {
    const { dragStart, dragMove, dragEnd } = desktopBridge.floatingBall
    dragStart()
    dragMove({ dx: 300, dy: -100.4 })
    dragEnd()
  })
  await until(async () => expect(await place()).toMatchObject({ x: first.x + 8, y: first.y - 100 }))

  await ball.getByRole('img').click()
  await until(async () => expect(await isOpen()).toBe(true))
  expect(await rows(panel)).toEqual([
    'Enter Text to Translate',
    'Screenshot Translation',
    'Immersive Translation',
    'Tazu',
    'Document Translation',
    'Open Morvale Translate',
    'Disable Floating Ball',
  ])
  await main.evaluate(() => desktopBridge.tray.setSimultaneousStatus('running'))
  await panel.getByRole('menuitem', { name: 'Pause Translation' }).waitFor()
  await main.evaluate(() => desktopBridge.tray.setSimultaneousStatus('paused'))
  await panel.getByRole('menuitem', { name: 'Resume Translation' }).waitFor()
  await main.evaluate(() => desktopBridge.tray.setEnterpriseAccount(true))
  await until(async () => expect(await rows(panel)).toHaveLength(5))
  expect((await stateOf('floating-ball-panel'))!.bounds).toMatchObject({ width: 272, height: 210 })

  await panel.getByRole('menuitem', { name: 'Document Translation' }).click()
  await until(() => expect(path(main)).toBe('/doc-translate'))
  await panel.evaluate(() => {
    desktopBridge.floatingBall.navigate('/ta-zu')
    desktopBridge.floatingBall.invoke('format' as ShortcutAction)
  })
  await until(() => expect(app.output).toContain('invalid action: format'))
  expect(path(main)).toBe('/doc-translate')

  await until(() =>
    expect(readFileSync(join(app.userData, 'floating-ball-config.json'), 'utf8')).toContain(
      `"x": ${first.x + 8}`,
    ),
  )
  const ends = [ball, panel].map(page => page.waitForEvent('close'))
  await panel.evaluate(() => desktopBridge.floatingBall.setEnabled(false))
  await Promise.all(ends)
  await main.getByRole('button', { name: 'More' }).click()
  await main.getByRole('menuitem', { name: 'Enable Floating Ball' }).click()
  await app.window('floating-ball')
  expect(await place()).toMatchObject({ x: first.x + 8, y: first.y - 100 })

  // Its display is unplugged.
  await app.shell.displays([
    { id: 2, bounds: { x: 0, y: 0, width: 1200, height: 600 }, scaleFactor: 1 },
  ])
  const { width, height } = first
  await until(async () =>
    expect(await place()).toMatchObject({ x: 1200 - 8 - width, y: 600 + 2 - height }),
  )
})

it('starts, pauses and ends an interpretation from the panel and by shortcuts', async () => {
  app = await launch({ floatingBall: true })
  const main = await openMain()
  const ball = await app.window('floating-ball')
  const panel = await app.window('floating-ball-panel')
  await signIn(app, main, '13800000001')
  await main.evaluate(() => {
    const shortcuts = { pauseSi: 'Control+Alt+X', stopSi: 'Control+Alt+C' }
    return desktopBridge.shortcut.saveConfig({ version: 1, shortcuts })
  })

  await ball.getByRole('img').click()
  await panel.getByRole('menuitem', { name: 'Immersive Translation' }).click()
  const expectStatus = (expected: string) =>
    until(async () => {
      const state = await panel.evaluate(() => desktopBridge.floatingBall.getMenuState())
      expect(state.simultaneousStatus).toBe(expected)
    })
  await expectStatus('running')
  await ball.getByRole('img').click()
  await panel.getByRole('menuitem', { name: 'Pause Translation Ctrl+Alt+X' }).click()
  await expectStatus('paused')
  await app.shell.press('Control+Alt+X')
  await expectStatus('running')
  await app.shell.press('Control+Alt+C')
  await expectStatus('idle')
})

it('carries out what was asked for before the page was there', async () => {
  app = await launch({ system: 'darwin' })
  const main = await openMain()
  await main.evaluate(() => location.assign('floating-ball.html'))
  await main.waitForURL('**/floating-ball.html')
  await app.shell.chooseInTray('Document Translation')
  await app.shell.chooseInTray('Immersive Translation')
  await main.evaluate(() => location.assign('main.html'))
  await main.getByRole('dialog').waitFor()
  await until(() => expect(path(main)).toBe('/doc-translate'))
})

it('asks in front of a screenshot whether to quit', async () => {
  app = await launch({ system: 'darwin' })
  const main = await openMain()
  await startTask(main)
  await main.evaluate(() => desktopBridge.screenshot.start())
  await app.window('screenshot-overlay')
  await app.shell.chooseInTray('Quit Morvale Translate')
  await main.getByRole('dialog').waitFor()
  await until(async () => expect(await stateOf('screenshot-overlay')).toBeUndefined())
})

it('offers the same in the menu bar of macOS', async () => {
  app = await launch({ system: 'darwin' })
  const main = await openMain()
  const menu = async () => (await app.shell.trays())[0]!.items.map(({ label }) => label)
  await main.evaluate(() => {
    const shortcuts = { openClient: 'Control+Command+S' }
    return desktopBridge.shortcut.saveConfig({ version: 1, shortcuts })
  })

  expect(await menu()).toEqual([
    'Enter Text to Translate',
    '',
    'Screenshot Translation',
    'Immersive Translation',
    'Tazu',
    'Document Translation',
    '',
    'Open Morvale Translate',
    'Quit Morvale Translate',
  ])
  await main.evaluate(() => desktopBridge.tray.setSimultaneousStatus('running'))
  await until(async () =>
    expect(await menu()).toEqual(
      expect.arrayContaining(['Pause Translation', 'End Translation', 'Tazu']),
    ),
  )
  const [tray] = await app.shell.trays()
  expect(tray!.items.find(({ label }) => label.startsWith('Open'))).toMatchObject({
    accelerator: 'Control+Command+S',
  })
  await main.evaluate(() => {
    desktopBridge.tray.setEnterpriseAccount(true)
    desktopBridge.lang.updateLang('zh-cn')
  })
  await until(async () =>
    expect(await menu()).toEqual([
      '输入翻译文本',
      '',
      '截图翻译',
      '文档翻译',
      '',
      '打开Morvale翻译',
      '退出Morvale翻译',
    ]),
  )
  expect((await app.shell.trays())[0]!.toolTip).toBe('Morvale翻译')

  await main.evaluate(() => desktopBridge.window.close())
  await until(async () => expect(await stateOf('main')).toMatchObject({ visible: false }))
  await app.shell.chooseInTray('文档翻译')
  await until(async () => expect(await stateOf('main')).toMatchObject({ visible: true }))
  await until(() => expect(path(main)).toBe('/doc-translate'))
  await app.shell.chooseInTray('退出Morvale翻译')
  expect(await app.exited).toBe(0)
})
