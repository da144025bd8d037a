/** The shell's part of screenshot translation, asked as the pages ask it. */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import type { WindowSettings } from '../native/stand-ins/window-manager'
import type { ImageSteer } from '../service/images'
import { speechCloudClient } from '../service/keys'
import type { Login } from '../service/speech-cloud/page-client'
import type {
  DesktopBridge,
  OverlayInitPayload,
  ScreenshotTranslateRequest,
} from '../src/shell/bridge/contract'
import { type App, launch } from './app'
import { until } from './until'

declare const desktopBridge: DesktopBridge

const SCREEN = { x: 0, y: 0, width: 1600, height: 900 }
/**
 * LEFT and RIGHT split the screen into two displays side by side, meeting at 800.
 */
const LEFT = { ...SCREEN, width: 800 }
const RIGHT = { ...LEFT, x: 800 }

let app: App
let main: Page
let login: Login

beforeAll(async () => {
  app = await launch()
  main = await app.window('main')
  // Signs in at the service alone. The page isn't logged in, so translate passes the credentials
  // along itself.
  login = app.service.accounts.signIn('13800000001')
})
afterAll(() => app.close())
afterEach(async () => {
  await main.evaluate(() => desktopBridge.screenshot.close())
  // The next test would otherwise count overlays that are still closing.
  await until(() => expect(overlays()).toEqual([]))
})

const overlays = () => app.windows().filter(page => page.url().includes('/screenshot-overlay.html'))
/**
 * Takes the last character of each address as the display's id, which works for ids of one digit.
 * Sorted, because the order in which the overlays open isn't fixed.
 */
const displaysOf = (pages: Page[]) => pages.map(page => page.url().at(-1)).sort()
const stateOf = async (name: string) =>
  (await app.shell.windows()).find(({ url }) => url.includes(`/${name}.html`))

/** What the main window's page does for its button. */
const capture = (page = main) =>
  page.evaluate(async () => {
    // Hiding comes first and is awaited, so that the main window isn't in the picture. The option
    // asks for the window back afterwards.
    await desktopBridge.screenshot.hideMainForCapture({ restoreMainAfterCapture: true })
    return desktopBridge.screenshot.start()
  })

/**
 * Polls, since the window returns some time after the last overlay has gone.
 */
const mainIsBack = () =>
  until(async () =>
    expect(await stateOf('main')).toMatchObject({ visible: true, minimized: false, focused: true }),
  )

function translate(request: Partial<ScreenshotTranslateRequest> = {}) {
  // The client's details go into the request as they are, except that pver has to be called
  // version there.
  const { pver, ...client } = speechCloudClient
  const picture = PNG.sync.write(new PNG({ width: 40, height: 20 })).toString('base64')
  // The given fields are spread last and replace the defaults, so a case names just what it
  // changes. The default id 'one' is also what the cancelling test refers to.
  return main.evaluate(request => desktopBridge.screenshot.translate(request), {
    requestId: 'one',
    imageDataUrl: `data:image/png;base64,${picture}`,
    sourceLang: 'lang-Auto',
    targetLang: 'cmn-Hans-CN',
    auth: {
      ...client,
      version: pver,
      uid: login.userid,
      session: login.session,
      traceid: 'a'.repeat(32),
    },
    wsUrl: app.service.images.address,
    ...request,
  })
}

// Each row steers the service's reply, changes the request where needed and lists the fields of
// the answer that matter. Other fields are not compared.
it.each<[what: string, steer: ImageSteer, request: object, answer: object]>([
  [
    'texts line by line',
    { text: 'water\nfire' },
    {},
    {
      ok: true,
      originalText: 'water\nfire',
      translatedText: '水\n火',
      translatedImage: expect.stringMatching(/^data:image\/jpeg;base64,./),
    },
  ],
  ['the answer behind a broken frame', { garbled: true }, {}, { ok: true }],
  ['the answer of a second connection', { frames: 2, drop: true }, {}, { ok: true }],
  [
    "the service's code",
    { code: '020018' },
    {},
    { ok: false, code: '020018', error: '翻译服务错误 (020018)' },
  ],
  ['a missing picture', { withoutPicture: true }, {}, { ok: false, error: '未收到翻译图片' }],
  [
    'an unreadable picture',
    {},
    { imageDataUrl: 'data:,x' },
    { ok: false, error: '无效的图片数据' },
  ],
  [
    'a wrong address',
    {},
    { wsUrl: 'nowhere' },
    { ok: false, error: expect.stringContaining('URL') },
  ],
])('answers a page with %s', async (_, steer, request, answer) => {
  app.service.reset()
  app.service.images.reply(steer)
  expect(await translate(request)).toMatchObject(answer)
  // The output covers the whole run so far, so neither the session nor the access key may have
  // been logged by any case before this one either.
  expect(app.output).not.toContain(login.session)
  expect(app.output).not.toContain(speechCloudClient.accesskey)
})

it('ends a cancelled request at the service too', async () => {
  app.service.reset()
  // With no frames the service never answers, so the request stays open until it is cancelled.
  app.service.images.reply({ frames: 0 })
  // Awaited only after the cancelling, as it can't settle before.
  const answer = translate()
  await until(() => expect(app.service.images.requests()).toHaveLength(1))
  await main.evaluate(() => desktopBridge.screenshot.cancelTranslate('one'))
  expect(await answer).toEqual({ ok: false, aborted: true, error: 'AbortError' })
  // The page's answer alone would not show that the connection to the service was closed as well.
  await until(() => expect(app.service.images.requests()[0]?.end).toBe('cut'))
})

it('brings old settings up to date, keeps what it does not know, and tells when they are not saved', async () => {
  const file = join(app.userData, 'screenshot-translate-config.json')
  writeFileSync(
    file,
    JSON.stringify({ sourceLang: 'zh', targetLang: 'en', copyFormat: 1, later: 1 }),
  )
  // Reading brings the file up to date: zh becomes cmn-Hans-CN, en becomes en-US, copy format 1
  // becomes 'translated', and both window detection switches are added as true. The unknown entry
  // stays.
  const config = await main.evaluate(() => desktopBridge.screenshot.getConfig())
  expect(config).toEqual({
    sourceLang: 'cmn-Hans-CN',
    targetLang: 'en-US',
    copyFormat: 'translated',
    enableWindowDetect: true,
    enableChildWindowDetect: true,
    later: 1,
  })
  // The new form is also written back to the file, not just handed to the page.
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(config)

  const save = () => main.evaluate(config => desktopBridge.screenshot.saveConfig(config), config)
  rmSync(file)
  // A folder in the file's place makes the writing fail. Once it is removed, the same call
  // succeeds.
  mkdirSync(file)
  expect(await save()).toEqual({ ok: false })
  rmSync(file, { recursive: true })
  expect(await save()).toEqual({ ok: true })
})

it('covers every display, and gives the desktop back when the last overlay goes', async () => {
  // One display on the left, and two on the right above each other, the upper one with a scale of
  // 2.
  const [first, second, third] = [
    { id: 1, bounds: LEFT, scaleFactor: 1 },
    { id: 2, bounds: { ...RIGHT, height: 450 }, scaleFactor: 2 },
    { id: 3, bounds: { ...RIGHT, y: 450, height: 450 }, scaleFactor: 1 },
  ] as const
  await app.shell.displays([first, second, third])
  // Two captures at once: one starts and the other is refused. Which of them wins is left open, so
  // the results are searched without regard to order.
  const results = await Promise.all([capture(), capture()])
  expect(results).toContainEqual({ ok: true })
  expect(results).toContainEqual({ ok: false, reason: 'already-active' })
  await until(() => expect(displaysOf(overlays())).toEqual(['1', '2', '3']))
  expect((await stateOf('main'))?.minimized).toBe(true)

  await app.shell.displays([first, second])
  // Losing a display closes its own overlay and leaves the capture running on the others.
  await until(() => expect(displaysOf(overlays())).toEqual(['1', '2']))
  // Both are pressed at once: the first claim counts.
  await main.evaluate(() => {
    desktopBridge.screenshot.claimSelection(2)
    desktopBridge.screenshot.claimSelection(1)
  })
  await until(() => expect(displaysOf(overlays())).toEqual(['2']))
  // One overlay is still open, so it is too early for the main window to return.
  expect((await stateOf('main'))?.minimized).toBe(true)

  // Takes away display 2, whose overlay is the last one. Display 1 remains but lost its overlay to
  // the claim, so the capture ends.
  await app.shell.displays([{ id: 1, bounds: SCREEN, scaleFactor: 1 }])
  await until(() => expect(overlays()).toEqual([]))
  await mainIsBack()
})

it('gives the desktop back when the page above it crashes', async () => {
  await app.shell.displays([{ id: 1, bounds: SCREEN, scaleFactor: 1 }])
  await capture()
  await app.window('screenshot-overlay')
  await app.shell.crash('screenshot-overlay')
  await mainIsBack()
  // The window has to be gone altogether, not merely hidden.
  expect(await stateOf('screenshot-overlay')).toBeUndefined()
})

it('finds the windows of a display in its own units', async () => {
  // At 1.5, the positions in the windows file are divided by 1.5 to get the units of the page.
  await app.shell.displays([{ id: 1, bounds: SCREEN, scaleFactor: 1.5 }])
  const window = { title: 'Letter', processName: 'mail', x: 300, y: 150, width: 600, height: 300 }
  // Lies inside the window and is listed as its child, so it must come out with that window as its
  // parent.
  const button = { ...window, id: 2, x: 330, y: 180, width: 90, height: 30 }
  const settings: Partial<WindowSettings> = { windows: [{ ...window, id: 1, children: [button] }] }
  mkdirSync(app.standIns, { recursive: true })
  // Has to be in place before the capture, which is when the windows are looked up.
  writeFileSync(join(app.standIns, 'windows.json'), JSON.stringify(settings))
  await capture()
  const overlay = await app.window('screenshot-overlay')
  const payload = await overlay.evaluate(
    () =>
      new Promise<OverlayInitPayload>(resolve => {
        // Listens before asking, so that the answer can't come unheard. The 1 is the display's id.
        desktopBridge.screenshot.onStarted(resolve)
        desktopBridge.screenshot.requestInit(1)
      }),
  )
  // The picture keeps the display's full pixels: 1600 * 1.5 = 2400 and 900 * 1.5 = 1350.
  expect([payload.imageWidth, payload.imageHeight]).toEqual([2400, 1350])
  // The nested list comes out flat, with the child ahead of its parent. The button's 330, 180, 90
  // and 30 become 220, 120, 60 and 20.
  expect(payload.windowList).toMatchObject([
    { id: 2, parentId: 1, x: 220, y: 120, width: 60, height: 20 },
    { id: 1, x: 200, y: 100, width: 400, height: 200 },
  ])
})

it('closes the menu of a pin when something else gets the focus', async () => {
  const [image, bounds] = ['data:image/png;base64,', { x: 100, y: -20, width: 90, height: 60 }]
  await main.evaluate(
    ([image, bounds]) =>
      desktopBridge.pin.create({
        translatedImage: image,
        originalImage: image,
        showing: 'translated',
        bounds,
        originalSize: bounds,
      }),
    [image, bounds] as const,
  )
  const pin = await app.window('pinned-image')
  // The pin's page reads its own id from its address, as the menu has to know which pin it belongs
  // to.
  await pin.evaluate(() =>
    desktopBridge.pin.showMenu(new URLSearchParams(location.search).get('pinId')!, 0, 0),
  )
  await app.window('pinned-menu')
  // A loss of the focus doesn't count while the menu is opening: it takes the focus once more.
  await until(async () => {
    // Asked anew on each try, so the focus is taken away again for as long as the menu holds it.
    const menu = await stateOf('pinned-menu')
    if (menu?.focused) await main.evaluate(() => desktopBridge.app.focusMainWindow())
    expect(menu).toBeUndefined()
  })

  // Where its display is taken away, it comes to the one that is left.
  await app.shell.displays([{ id: 2, bounds: RIGHT, scaleFactor: 1 }])
  // The remaining display begins at 800, so the pin ends up 100 from its left edge and 100 from
  // its top.
  await until(async () =>
    expect((await stateOf('pinned-image'))?.bounds).toMatchObject({ x: 900, y: 100 }),
  )
  await main.evaluate(() => desktopBridge.pin.closeAll())
  await until(async () => expect(await stateOf('pinned-image')).toBeUndefined())
})

it('gives the Dock of macOS back after it has covered several displays', async () => {
  // An app of its own, because the system is chosen at launch. Helpers that look at the shared app
  // don't apply to it, hence the local overlays.
  const mac = await launch({ system: 'darwin' })
  const overlays = () => mac.windows().filter(page => page.url().includes('screenshot-overlay'))
  try {
    const page = await mac.window('main')
    // The Dock must come back both after an overlay was closed in the normal way and after its
    // page crashed.
    for (const end of ['closed', 'crashed']) {
      await mac.shell.displays([
        { id: 1, bounds: LEFT, scaleFactor: 1 },
        { id: 2, bounds: RIGHT, scaleFactor: 1 },
      ])
      await capture(page)
      // Counts visible windows, since an overlay's window exists before it shows.
      await until(async () => {
        const windows = await mac.shell.windows()
        expect(
          windows.filter(({ url, visible }) => visible && url.includes('overlay')),
        ).toHaveLength(2)
      })
      expect(await mac.shell.isDockHidden()).toBe(true)
      if (end === 'crashed') await mac.shell.crash('displayId=1')
      else {
        // Display 1 loses to the claim. The wait then makes sure that its overlay doesn't show
        // itself belatedly.
        await page.evaluate(() => desktopBridge.screenshot.claimSelection(2))
        // Longer than an overlay waits for its page before it shows.
        await page.waitForTimeout(1000)
        expect(await mac.shell.windows()).not.toContainEqual(
          expect.objectContaining({ visible: true, url: expect.stringContaining('displayId=1') }),
        )
      }
      await page.evaluate(() => desktopBridge.screenshot.close())
      await until(() => expect(overlays()).toEqual([]))
      // Checked after every overlay has gone, in each of the two rounds.
      expect(await mac.shell.isDockHidden()).toBe(false)
    }
  } finally {
    await mac.close()
  }
})

it('asks for the permission that macOS demands, and brings the main window back without it', async () => {
  const mac = await launch({ system: 'darwin' })
  try {
    const page = await mac.window('main')
    await mac.shell.screenAccess(false)
    // Chosen in advance: the answer to the dialog that the refused access brings up, after which
    // the system's settings are opened.
    await mac.shell.answer(0)
    expect(await capture(page)).toEqual({ ok: false, reason: 'permission-denied' })
    expect((await mac.shell.opened()).links).toEqual([
      'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture',
    ])
    // The list must hold exactly one window, so no overlay was opened, and the main window that
    // the capture had hidden is back.
    await until(async () =>
      expect(await mac.shell.windows()).toMatchObject([{ visible: true, focused: true }]),
    )
  } finally {
    await mac.close()
  }
})

// Runs on both systems with a main script that holds back the window's first frame. A window that
// shows itself on that frame could otherwise reappear in the middle of a capture.
it.each(['win32', 'darwin'] as const)(
  'keeps a main window out of its picture that is only drawn now, on %s',
  async system => {
    const starting = await launch({ system, main: join(import.meta.dirname, 'late-frame.cjs') })
    // Asks this test's own app, whereas stateOf asks the shared one.
    const mainState = async () =>
      (await starting.shell.windows()).find(({ url }) => url.includes('/main.html'))
    try {
      const page = await starting.window('main')
      expect(await capture(page)).toEqual({ ok: true })
      await starting.window('screenshot-overlay')
      // Longer than the first frame is held back.
      await page.waitForTimeout(300)
      // The late frame has come by now and must not have brought the window back while the overlay
      // is open.
      expect(await mainState()).toMatchObject({ visible: false })
      await page.evaluate(() => desktopBridge.screenshot.close())
      // Hidden for the capture only: closing the overlay brings the window back with the focus.
      await until(async () =>
        expect(await mainState()).toMatchObject({ visible: true, focused: true }),
      )
    } finally {
      await starting.close()
    }
  },
)
