/** The host layer against the behaviour of Electron that the application relies on. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type * as Electron from 'electron'
import type { Page } from 'playwright-core'
import { afterEach, describe, expect, it } from 'vitest'
import { type App, launch } from './app'
import { until } from './until'

/**
 * What a function run by inMain gets as its first argument: the Electron module, plus the three
 * helpers that the host application adds to it.
 */
type Main = typeof Electron & {
  /** The window that asks. */
  window: Electron.BrowserWindow
  log(...words: unknown[]): void
  open(name: string, options?: object): Electron.BrowserWindow
}

/**
 * Both of these globals are made by the preload script and exist in the page, so only functions
 * given to evaluate can use them, not the test around them.
 */
declare const mainWorld: { given: { bytes: Uint8Array }; list: number[]; free: string }
declare const host: {
  process: { platform: string; argv: string[] }
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  on(channel: string, listener: (...args: unknown[]) => void): void
}

let app: App

/**
 * Launches the small host application, unless the options name another main script, and keeps it
 * in the shared variable that afterEach closes. A test has to call this before it uses app, or it
 * would meet the closed one of the test before.
 */
async function start(options = {}) {
  app = await launch({
    main: join(import.meta.dirname, 'host-app/main.cjs'),
    service: false,
    ...options,
  })
  return app.window('main')
}

/** Runs a function in the main process. */
function inMain<T, A = undefined>(page: Page, run: (main: Main, argument: A) => T, argument?: A) {
  // The function travels as text, first into the page and from there over the run channel, so it
  // can't use variables of the test; what it needs goes in as the argument. A result comes back
  // the same way and must survive both crossings.
  return page.evaluate(([code, argument]) => host.invoke('run', code, argument), [
    String(run),
    argument,
  ] as const) as Promise<Awaited<T>>
}

const lines = () => app.output.trim().split('\n')
/**
 * Looks for a whole line anywhere in the output so far, so a line logged earlier in the test
 * satisfies it at once. To wait for a repeated event, count the lines instead.
 */
const logged = (line: string) => until(() => expect(lines()).toContain(line))

afterEach(() => app.close())

describe('messages', () => {
  it('carry records and bytes, and tell the shell who sends', async () => {
    const page = await start({ system: 'darwin' })
    await inMain(page, ({ ipcMain, window, log }) => {
      ipcMain.handle('echo', (event, ...args) => {
        // Sent while the call is still being answered, so the page must get this message before
        // the reply. The order array records which came first.
        window.webContents.send(
          'before',
          event.senderFrame?.url,
          event.sender === window.webContents,
        )
        return args
      })
      ipcMain.handle('fail', () => {
        throw new RangeError('too far')
      })
      ipcMain.on('note', (_event, text) => log('note', text))
    })
    const result = await page.evaluate(async () => {
      const order: unknown[] = []
      host.on('before', (...args) => order.push(args))
      // Holds what a plain JSON message would lose or change: bytes, a key whose value is
      // undefined, and a key made of a dollar sign.
      const value = {
        bytes: new Uint8Array([0, 127, 255]),
        none: undefined,
        $: [null],
      }
      const [back] = (await host.invoke('echo', value)) as (typeof value)[]
      order.push([back?.bytes instanceof Uint8Array, [...back!.bytes], 'none' in back!, back!.$])
      // The first fails in its handler, the second has no handler, and the last two carry values
      // that can't be cloned. The async wrapper turns an error thrown at once into a rejection
      // too, so it can't abort the function.
      const failures = [
        host.invoke('fail'),
        host.invoke('nobody'),
        host.invoke('echo', () => {}),
        (async () => host.invoke('echo', new Proxy({}, {})))(),
      ]
      // A call that succeeds against expectation gives its value as text, which then shows in the
      // comparison.
      const messages = failures.map(failure => failure.then(String, error => error.message))
      host.send('note', 'hello')
      return { order, failures: await Promise.all(messages), process: host.process }
    })
    // The platform is the one asked for at launch, not that of the machine running the test. The
    // name argument was added by the host application when it opened the window.
    expect(result).toEqual({
      order: [
        ['app://suite/main.html#/start', true],
        [true, [0, 127, 255], true, [null]],
      ],
      failures: [
        "Error invoking remote method 'fail': RangeError: too far",
        "Error invoking remote method 'nobody': Error: No handler registered for 'nobody'",
        'An object could not be cloned.',
        'An object could not be cloned.',
      ],
      process: { platform: 'darwin', argv: expect.arrayContaining(['--name=main']) },
    })
    await logged('note hello')
  })

  it('carry more than the browser takes at once', { timeout: 180_000 }, async () => {
    const size = 105_000_000
    const page = await start()
    await inMain(page, ({ ipcMain }) => {
      ipcMain.handle('make', (_event, size: number) => 'a'.repeat(size))
    })
    // Only the length leaves the page, so the long text crosses the message channel under test but
    // not the result of evaluate.
    const received = await page.evaluate(async size => {
      const text = (await host.invoke('make', size)) as string
      return text.length
    }, size)
    expect(received).toBe(size)
  })
})

it("gives a page's world copies, and a function's text alone", async () => {
  const page = await start()
  const { bytes, list, free } = await page.evaluate(() => ({
    bytes: [...mainWorld.given.bytes],
    list: mainWorld.list,
    free: mainWorld.free,
  }))
  // The preload script set the first byte to 9 and appended 2 to the list after handing them over;
  // the page still has the earlier values.
  expect({ bytes, list }).toEqual({ bytes: [1, 2], list: [1] })
  // The function sent along used a constant of the preload script. Only its text arrived, so
  // calling it in the page fails with a reference error, which was caught there and kept as a
  // string.
  expect(free).toContain('outside is not defined')
})

describe('closing', () => {
  /** What a click on the window manager's close button does. */
  const closeFromOutside = (page: Page) => page.close({ runBeforeUnload: true })

  // Makes the window refuse to close and log one line for each refusal, so the tests can count
  // close events. The refusal ends once a global named agreed exists in the main process.
  async function startKept() {
    const page = await start()
    await inMain(page, ({ window, log }) => {
      window.on('close', event => {
        if ('agreed' in globalThis) return
        event.preventDefault()
        log('kept')
      })
    })
    return page
  }

  it('is up to the application, also while a page loads, after a reload and after a crash', async () => {
    const page = await startKept()
    const kept = () => lines().filter(line => line === 'kept').length

    await closeFromOutside(page)
    await until(() => expect(kept()).toBe(1))
    // Closing from the main process is checked without waiting: the event has to be over by the
    // time the call returns.
    await inMain(page, ({ window }) => window.close())
    expect(kept()).toBe(2)

    // A reload must not count as an attempt to close, so the number stays at 2.
    await page.reload()
    expect(kept()).toBe(2)
    await closeFromOutside(page)
    await until(() => expect(kept()).toBe(3))

    // The reload is left running so that the close falls into the middle of it. Its own failure is
    // swallowed, since the page goes away beneath it.
    void page.reload().catch(() => {})
    await page.close()
    await until(() => expect(kept()).toBe(4))
    // The old page object is closed, although the application kept its window, so the window's
    // page has to be fetched again.
    const second = await app.window('main')
    expect(await inMain(second, ({ window }) => window.isVisible())).toBe(true)

    // With the page's process gone nothing in the page can answer, yet the close must still reach
    // the application, which refuses a fifth time and keeps the window.
    await app.shell.crash('main')
    await app.shell.close('main')
    await until(() => expect(kept()).toBe(5))
    expect(await app.shell.windows()).toHaveLength(1)
  })

  it('quits in order: listeners, windows, end; and any listener can stop it', async () => {
    const page = await start()
    await inMain(page, ({ app, log, open }) => {
      open('second')
      let refusals = 0
      // Refuses just the first time: refusals is 0 on the first quit and 1 on the second. The host
      // application's own listener was added earlier, so its line comes first in both rounds.
      app.on('before-quit', event => {
        log('second listener')
        if (refusals++ === 0) event.preventDefault()
      })
    })
    await app.window('second')
    await app.shell.quit()
    await app.shell.quit()
    expect(await app.exited).toBe(0)
    // Focus, blur and load lines are dropped because their place among the steps isn't part of
    // this test. The two closed lines are matched loosely, so either window may finish first.
    const steps = lines().filter(line => !/focus|blur|loaded/.test(line))
    expect(steps).toEqual([
      'before-quit',
      'second listener',
      'before-quit',
      'second listener',
      'main close',
      'second close',
      expect.stringMatching(/closed/),
      expect.stringMatching(/closed/),
      'will-quit',
      'quit',
    ])
  })

  it('tells the first instance of a second start, which ends', async () => {
    await start()
    // The same user data folder means the same lock, so this start must end by itself. The catch
    // turns the failed launch into a value whose text can be checked.
    const second = await launch({
      main: join(import.meta.dirname, 'host-app/main.cjs'),
      service: false,
      userData: app.userData,
      args: ['--again'],
    }).catch(error => error)
    // The extra argument comes out in the first instance's log because that logs the last word of
    // the command line it was told of.
    expect(String(second)).toContain('ended')
    await logged('second-instance --again')
    expect(await app.shell.windows()).toHaveLength(1)
  })
})

/** What the system does when the user lets go of a file over the window. */
async function dropFile(page: Page, path: string) {
  // Playwright's mouse can't bring a file from outside, so the drag is sent over the browser's
  // debugging protocol. The three steps must come in this order, and the point lies below the 40
  // pixel bar, on the page itself.
  const client = await page.context().newCDPSession(page)
  const data = { items: [], files: [path], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await client.send('Input.dispatchDragEvent', { type, x: 50, y: 150, data })
  }
}

describe('a page', () => {
  it('leaves the application only by asking', async () => {
    const page = await start()
    // Each way out is refused by the host application, so the page stays and the next step can go
    // on from it. Links to the same window show up as will-navigate, new windows as opens.
    await page.click('#web')
    await logged('main will-navigate https://example.com/')
    await page.click('#new')
    await logged('main opens https://example.com/new')
    await page.click('#mail')
    await logged('main will-navigate mailto:someone@example.com')
    // The void keeps the result of window.open from becoming the result of evaluate.
    await page.evaluate(() => void window.open('https://example.com/by-script'))
    await logged('main opens https://example.com/by-script')
    await page.evaluate(() => location.assign('https://example.com/location'))
    await logged('main will-navigate https://example.com/location')
    // Unhandled, a dropped file would replace the page with the file, so it must be announced like
    // any other navigation.
    await dropFile(page, join(import.meta.dirname, 'app.ts'))
    await logged(`main will-navigate ${pathToFileURL(join(import.meta.dirname, 'app.ts'))}`)
    // The test's browser knows the page by another address than the main process, which sees the
    // app scheme. After all the attempts both path and title are still those of the first page.
    expect(page.url()).toBe('https://app.local/main.html#/start')
    expect(await page.title()).toBe('/main.html')
  })

  it('can be loaded again after its process has crashed, and at the end of a load', async () => {
    const page = await start()
    // The crash leads to one reload, and the loads numbered 1 to 4 each ask for another, until the
    // fifth stops. With the load before the crash that makes the six lines expected below.
    await inMain(page, ({ window }) => {
      let loads = 0
      window.webContents.once('render-process-gone', () => window.reload())
      window.webContents.on('did-finish-load', () => {
        if (++loads < 5) window.reload()
      })
    })
    await app.shell.crash('main')
    await logged('main crashed')
    await until(() => {
      const steps = lines().filter(line => /loaded|close|navigate/.test(line))
      expect(steps).toEqual(Array(6).fill('main loaded'))
    })
  })

  it('can be loaded again while it changes its address', async () => {
    const page = await start()
    await page.evaluate(() => {
      // With no delay given, the address changes as fast as the timer allows, so the reload is
      // bound to overlap with such changes. They must neither stop it nor be logged as
      // navigations.
      setInterval(() => history.replaceState(null, '', `#${performance.now()}`))
    })
    await page.reload()
    expect(lines().filter(line => /loaded|close|navigate/.test(line))).toEqual([
      'main loaded',
      'main loaded',
    ])
  })

  it('saves files, and the application hears of their end', async () => {
    const page = await start()
    await inMain(page, ({ app, session, log }) => {
      session.defaultSession.on('will-download', (_event, item) => {
        // Only this file gets a path from the application; the other one has to finish without
        // any, and without a dialog that would wait for an answer.
        if (item.getFilename() === 'notes.txt')
          item.setSavePath(`${app.getPath('userData')}/kept.txt`)
        item.once('done', (_done, state) => log(state, item.getFilename()))
      })
    })
    const save = (name: string) =>
      page.evaluate(name => {
        const link = document.createElement('a')
        link.href = URL.createObjectURL(new Blob(['first line']))
        link.download = name
        link.click()
      }, name)
    await save('notes.txt')
    await logged('completed notes.txt')
    expect(readFileSync(join(app.userData, 'kept.txt'), 'utf8')).toBe('first line')
    // Where the application names no path, a test has nobody to ask.
    await save('unasked.txt')
    await logged('completed unasked.txt')
  })

  it('never opens a window of the browser by its shortcuts', async () => {
    const page = await start()
    // Takes the application's menu away, so that whatever the keys still do would come from the
    // browser.
    await inMain(page, ({ Menu }) => Menu.setApplicationMenu(null))
    for (const key of ['t', 'n', 'w', 'Shift+I', 'Shift+N', 'j', 'h', 'u']) {
      await page.keyboard.press(`Control+${key}`)
    }
    // That nothing opens can't be waited for as an event, so a window gets half a second to appear
    // before the count.
    await page.waitForTimeout(500)
    expect(app.windows()).toHaveLength(1)
  })

  it("obeys the keys of Electron's own menu where the application sets none", async () => {
    const page = await start()
    // The browser drops keys until it has drawn the page.
    await until(async () => {
      await page.keyboard.press('Control+r')
      expect(lines().filter(line => line === 'main loaded').length).toBeGreaterThan(1)
    })
    // Lets the reload finish before the next key, which might otherwise be dropped as well.
    await page.waitForFunction(() => document.readyState === 'complete')
    await until(async () => {
      // An earlier round may have closed the window already, and a key can't be pressed on a page
      // that is gone.
      if (app.windows().length > 0) await page.keyboard.press('Control+w')
      expect(lines()).toContain('main closed')
    })
  })

  it('may do what the application allows', async () => {
    const page = await start()
    await inMain(page, ({ session, open }) => {
      // Says yes to notifications alone. The page must see the refusal of the microphone as
      // denied, not as a question still open.
      session.defaultSession.setPermissionRequestHandler((_contents, permission, answer) =>
        answer(permission === 'notifications'),
      )
      open('second')
    })
    const second = await app.window('second')
    const state = (name: string) =>
      second.evaluate(
        async name => (await navigator.permissions.query({ name: name as PermissionName })).state,
        name,
      )
    expect(await state('notifications')).toBe('granted')
    expect(await state('microphone')).toBe('denied')
  })

  it('moves its window by a drag region, but not by the buttons in it', async () => {
    const page = await start()
    const place = async () => (await app.shell.windows())[0]!.bounds
    const before = await place()
    // The pointer's place on the screen follows from where the page believes its window to be.
    await until(async () => {
      const [x, y] = await page.evaluate(() => [screenX, screenY])
      expect({ x, y }).toMatchObject({ x: before.x, y: before.y })
    })
    // Presses, moves by 40 and 25 pixels and lets go, starting from a point inside the page.
    async function drag(from: [number, number]) {
      await page.mouse.move(...from)
      await page.mouse.down()
      // In one step, since this pointer moves along with the window.
      await page.mouse.move(from[0] + 40, from[1] + 25)
      await page.mouse.up()
    }
    // This point lies on the button, which is exempt from the drag region, so the window must
    // stay. The next one, at 300 and 20, lies on the bare bar and moves it by exactly the distance
    // dragged.
    await drag([10, 10])
    expect(await place()).toEqual(before)
    await drag([300, 20])
    await until(async () => {
      expect(await place()).toEqual({ ...before, x: before.x + 40, y: before.y + 25 })
    })
  })
})

it('shows, hides and sizes windows, and tells what happens to them', async () => {
  const page = await start()
  await inMain(page, ({ open }) => {
    open('other', {
      show: false,
      x: 30,
      y: 40,
      width: 64,
      height: 64,
      frame: false,
      resizable: false,
    })
  })
  await app.window('other')
  const other = async () => (await app.shell.windows()).find(({ url }) => url.includes('other'))!
  expect(await other()).toMatchObject({ visible: false, focused: false })

  const steer = (...steps: string[]) =>
    inMain(
      page,
      ({ BrowserWindow }, steps) => {
        // The window opened second, after main. The cast allows its methods to be called by name,
        // as the steps arrive as strings.
        const window = BrowserWindow.getAllWindows()[1] as unknown as Record<string, () => void>
        for (const step of steps) window[step]!()
      },
      steps,
    )
  await steer('show')
  await logged('main blur')
  await logged('other focus')
  expect(await other()).toMatchObject({
    visible: true,
    focused: true,
    bounds: { x: 30, y: 40, width: 64, height: 64 },
  })
  await steer('minimize')
  await logged('other minimize')
  await until(async () => expect(await other()).toMatchObject({ visible: false, focused: false }))
  // Both steps run in one call, so the window is maximised without waiting for the restore to be
  // reported.
  await steer('restore', 'maximize')
  await until(async () =>
    expect(await other()).toMatchObject({ minimized: false, maximized: true }),
  )
  await steer('hide')
  await until(async () => expect(await other()).toMatchObject({ visible: false, focused: false }))
  // A hidden window is reported as not visible by the shell, while its document still calls itself
  // visible. Code in a page can't rely on the document to learn that it was hidden this way.
  expect(await app.windows()[1]!.evaluate(() => document.visibilityState)).toBe('visible')
})

it('lets a page go on under a minimised window, unless it is to be slowed down there', async () => {
  const page = await start()
  await inMain(page, ({ open }) => {
    // The two windows differ in this one preference, so the difference in what their pages report
    // must come from it.
    open('awake', { webPreferences: { backgroundThrottling: false } })
    open('asleep')
  })
  const [awake, asleep] = [await app.window('awake'), await app.window('asleep')]
  const minimise = () =>
    inMain(page, ({ BrowserWindow }) => {
      // Skips the first window, main, through whose page these calls travel.
      for (const window of BrowserWindow.getAllWindows().slice(1)) window.minimize()
    })
  const state = (page: Page) => page.evaluate(() => [document.visibilityState, document.hasFocus()])
  // Resolves only when the page draws, so a page whose frames had stopped would leave the test
  // hanging until its time is up.
  const nextFrame = () => awake.evaluate(() => new Promise(requestAnimationFrame))
  await minimise()
  await until(async () => {
    expect(await state(asleep)).toEqual(['hidden', false])
    expect(await state(awake)).toEqual(['visible', false])
  })
  await nextFrame()
  // The empty object accepts main in any state, while the other two are minimised, including the
  // one whose page believes itself visible.
  expect(await app.shell.windows()).toMatchObject([{}, { minimized: true }, { minimized: true }])

  await inMain(page, ({ BrowserWindow }) => BrowserWindow.getAllWindows()[1]!.restore())
  await logged('awake restore')
  await until(async () => {
    expect((await app.shell.windows())[1]).toMatchObject({ minimized: false, focused: true })
  })
  await nextFrame()
})

it('has shortcuts, a tray and dialogs that a test can use', async () => {
  const page = await start({ system: 'darwin' })
  const registered = await inMain(page, ({ globalShortcut, Menu, nativeImage, Tray, log }) => {
    const tray = new Tray(nativeImage.createEmpty())
    const items = [
      { label: 'Open', accelerator: 'F1', click: () => log('opened') },
      { label: 'Never', visible: false },
    ]
    tray.setContextMenu(Menu.buildFromTemplate(items))
    // The second F1 fails because the first has taken it, and the last accelerator names no key.
    // The F1 shown in the tray menu takes nothing, or the first registration would fail too.
    return ['Control+Alt+S', 'F1', 'F1', 'Control+Plus', 'Control+Nothing'].map(accelerator =>
      globalShortcut.register(accelerator, () => log('pressed', accelerator)),
    )
  })
  expect(registered).toEqual([true, true, false, true, false])
  await app.shell.press('Control+Alt+S')
  await logged('pressed Control+Alt+S')
  // The lists must have the same length to match, so this also proves that the invisible item is
  // left out.
  expect(await app.shell.trays()).toMatchObject([{ items: [{ label: 'Open', accelerator: 'F1' }] }])
  await app.shell.chooseInTray('Open')
  await logged('opened')
  // The answer is given before the dialog is asked for, since the call below waits for the dialog
  // to end. The first path becomes the chosen file.
  await app.shell.answer(['/tmp/a.png'])
  expect(await inMain(page, ({ dialog }) => dialog.showSaveDialog({}))).toEqual({
    canceled: false,
    filePath: '/tmp/a.png',
  })
})

it('names what it lacks', async () => {
  const page = await start()
  const messages = await inMain(page, main => {
    // Each attempt touches another kind of gap: a whole module, a window method, an application
    // method, a scheme without privileges, a web preference and a type of value in a message.
    const attempts = [
      () => main.crashReporter.getLastCrashReport(),
      () => main.window.setTouchBar(null),
      () => main.app.getGPUInfo('basic'),
      () => main.protocol.handle('plain', () => new Response()),
      () => main.open('other', { webPreferences: { nodeIntegration: true } }),
      () => main.window.webContents.send('time', new Date()),
    ]
    // Errors are caught one by one, so the first doesn't hide the rest. An attempt that works
    // leaves its result in that place and fails the comparison, which depends on the order.
    return attempts.map(attempt => {
      try {
        return attempt()
      } catch (error) {
        return String(error)
      }
    })
  })
  expect(messages).toEqual([
    'Error: not offered by the host layer: crashReporter',
    'Error: not offered by the host layer: BrowserWindow.setTouchBar',
    'Error: not offered by the host layer: app.getGPUInfo',
    'Error: not offered by the host layer: "plain" without "standard" and "secure"',
    'Error: not offered by the host layer: webPreferences.nodeIntegration = true',
    'Error: not offered by the host layer: Date in a message',
  ])
})
