/*
 * Drives the application from two sides and checks closing, quitting, crash recovery, navigation,
 * downloads and language. One service lives through the whole run, while `app` holds the
 * application a test has launched, usually through `start`, until `afterEach` closes it. A test
 * acts inside the page through `desktopBridge` or from outside through `app.shell`. It then reads
 * the outcome from the window state, the service's request log, the application's output or its
 * files. The processes answer in their own time, so most outcomes are polled with `until`.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest'
import { type Service, startService } from '../service/server'
import type { DesktopBridge } from '../src/shell/bridge/contract'
import { type App, type LaunchOptions, launch } from './app'
import { savedFile } from './saved-file'
import { until } from './until'

declare const desktopBridge: DesktopBridge
/**
 * Exists in the page, not in the test process. The declaration only lets callbacks for
 * `page.evaluate` compile. A test has to create the array in the page first, and a new document
 * loses it.
 */
declare const seen: unknown[]

let app: App
let service: Service
beforeAll(async () => {
  service = await startService({ port: 0 })
})
afterAll(() => service.close())

/**
 * The options are spread after the shared service, so a test can replace it. `app` is set before
 * the waits, so `afterEach` has something to close even when one of them fails. Waiting for the
 * visible window keeps later state checks from reading a start that is still under way.
 */
async function start(options: LaunchOptions = {}) {
  app = await launch({ service, ...options })
  const page = await app.window('main')
  await page.waitForURL(/#\/text-translate/)
  await until(async () => expect(await state()).toMatchObject({ visible: true }))
  return page
}
afterEach(() => app.close())

/** Long enough for a busy machine; what never happens is told from what is slow. */
const state = async () => (await app.shell.windows())[0]!

/** A page of the application that leaves the close requests alone. */
async function showOtherPage(page: Page) {
  await page.evaluate(() => location.assign('floating-ball.html'))
  await page.waitForURL('**/floating-ball.html')
}

/** Puts a page into the main window that notes the close requests and leaves the answer to the test. */
async function startWithLiveTask(system: LaunchOptions['system']) {
  const page = await start({ system })
  // The other page has to come first: a new document starts with fresh globals, so `seen` and the
  // listener would be lost if they were set before it.
  await showOtherPage(page)
  await page.evaluate(() => {
    Object.assign(globalThis, { seen: [] })
    desktopBridge.activeTask.onCloseRequest(intent => seen.push(intent))
  })
  return page
}
const requests = (page: Page) => page.evaluate(() => seen)

describe.each(['win32', 'darwin'] as const)('closing on %s', system => {
  it('asks the page once for three clicks, and again when the application is to quit', async () => {
    const page = await startWithLiveTask(system)
    // Two clicks through the bridge and one from the shell make a single 'window' request, because
    // the first is still unanswered. The main window goes by 'floating-ball' here, after the page
    // it now shows.
    await page.evaluate(() => {
      desktopBridge.window.close()
      desktopBridge.window.close()
    })
    await app.shell.close('floating-ball')
    await until(async () => expect(await requests(page)).toEqual(['window']))

    // A refusal ends the pending request, so the next click asks anew and the list grows from one
    // entry to two. The window stays visible meanwhile.
    await page.evaluate(() => desktopBridge.activeTask.cancelClose())
    await app.shell.close('floating-ball')
    await until(async () => expect(await requests(page)).toHaveLength(2))
    expect(await state()).toMatchObject({ visible: true })

    // Minimised first, so that the quit can be seen to bring the window back. The second 'window'
    // request is still open, yet the quit adds 'app', as it asks for more. The repeated quit and
    // the later click add nothing, which leaves three entries.
    await page.evaluate(() => desktopBridge.window.minimize())
    await until(async () => expect(await state()).toMatchObject({ minimized: true }))
    await app.shell.quit()
    await app.shell.quit()
    await app.shell.close('floating-ball')
    await until(async () => expect(await state()).toMatchObject({ minimized: false }))
    expect(await requests(page)).toEqual(['window', 'window', 'app'])

    // The permission answers the quit and not only the click, so the process ends on macOS too,
    // where closing a window would merely hide it.
    await page.evaluate(() => desktopBridge.activeTask.allowClose())
    expect(await app.exited).toBe(0)
  })

  it('closes when the page hangs while it is asked, and is ended', async () => {
    const page = await startWithLiveTask(system)
    await app.shell.close('floating-ball')
    await until(async () => expect(await requests(page)).toEqual(['window']))
    // The timer lets `evaluate` return before the page blocks; a loop started directly would never
    // hand back control. `seen` is an array and so always truthy, which keeps the loop running
    // until the page is ended from outside.
    await page.evaluate(() => {
      setTimeout(() => {
        while (seen);
      })
    })
    // The request was delivered but can't be answered any more. The end of the page has to count
    // as consent, or the window would stay open for good.
    await app.shell.crash('floating-ball')
    await expectClosed(system)
  })

  it('quits although the page has crashed', async () => {
    await start({ system })
    await app.shell.crash('main')
    await app.shell.quit()
    await expectEnd()
  })

  it('closes while the page reloads, and after it has crashed', async () => {
    const page = await start({ system })
    // Both calls run in one task, so the reload takes away the page that was asked before it can
    // be relied on for an answer.
    await page.evaluate(() => {
      desktopBridge.window.close()
      location.reload()
    })
    await expectClosed(system)
    // On Windows the close has ended the process, so a new one is needed. On macOS it still runs
    // with a hidden window, which activation shows again.
    if (system === 'win32') await app.restart()
    else await app.shell.activate()
    const next = await app.window('main')
    await next.getByRole('button', { name: 'Text' }).waitFor()

    const starts = () => service.control.requests('/business/v1/langName').length
    // The service outlives the single test and also counts the loads of earlier launches, so only
    // the growth from here says anything.
    const before = starts()
    await app.shell.crash('main')
    await app.shell.close('main')
    await expectClosed(system)
    // A hidden window comes back with a page that works.
    if (system === 'darwin') await until(() => expect(starts()).toBeGreaterThan(before))
  })
})

/** How often the main page has come as far as to load its features. */
const pageStarts = () => service.control.requests('/business/v1/langName').length

it('loads a crashed page again, but not one that crashes at once', async () => {
  // Taken before the launch, so that the first load counts as well: one for the start and one for
  // the reload after the first crash. The second crash follows at once and must only leave a
  // message in the output.
  const before = pageStarts()
  await start()
  await until(() => expect(pageStarts()).toBe(before + 1))
  await app.shell.crash('main')
  await until(() => expect(pageStarts()).toBe(before + 2))
  await app.shell.crash('main')
  await until(() => expect(app.output).toContain('crashed again'))
  await app.shell.close('main')
  await expectEnd()
  // Counted again after the process has ended, when no late reload can be missed.
  expect(pageStarts()).toBe(before + 2)
})

it.each(['win32', 'darwin'] as const)(
  'brings back a page that has crashed for good when it is started again on %s',
  async system => {
    const before = pageStarts()
    await start({ system })
    // The first round waits for the initial load and crashes it, the second does the same with the
    // reloaded page. Waiting for each load makes sure that the crash hits a page that has really
    // started.
    for (const count of [1, 2]) {
      await until(() => expect(pageStarts()).toBe(before + count))
      await app.shell.crash('main')
    }
    await until(() => expect(app.output).toContain('crashed again'))
    // On Windows a second start with the same user data is turned away, because the first instance
    // is still running, but it must make that instance load its page again. Activation does the
    // same on macOS. Either way the third load follows.
    if (system === 'darwin') await app.shell.activate()
    else await expect(launch({ userData: app.userData, service: false })).rejects.toThrow()
    await until(() => expect(pageStarts()).toBe(before + 3))
  },
)

it('saves its files and releases what it holds when Windows shuts down', async () => {
  const page = await start()
  // `void` keeps `evaluate` from waiting for the answer, so the session may end while the language
  // is still being saved.
  await page.evaluate(() => void desktopBridge.lang.updateLang('zh-cn'))
  await app.shell.endSession()
  // Read without polling: the file has to be complete by the time the end of the session has been
  // handled.
  expect(readFileSync(join(app.userData, 'language-config.json'), 'utf8')).toContain('zh-cn')
  expect(app.output).toContain('Floating ball destroyed')
})

it('refreshes by Ctrl+R and maximises by its title, but opens no tools of the browser', async () => {
  const page = await start()
  // The two refused shortcuts are pressed before Ctrl+R. A reload by Ctrl+Shift+R would add a
  // second entry, and a window closed by Ctrl+W would leave no page to load.
  const loads: string[] = []
  page.on('load', () => loads.push('load'))
  await page.keyboard.press('Control+Shift+r')
  await page.keyboard.press('Control+w')
  await page.keyboard.press('Control+r')
  await until(() => expect(loads).toEqual(['load']))
  await page.getByRole('button', { name: 'Text', exact: true }).waitFor()

  // Kept to show that restoring gives back exactly the former place and size, not just a smaller
  // window.
  const { bounds } = (await state())!
  await page.mouse.dblclick(500, 15)
  await page.getByTitle('Restore').waitFor()
  await until(async () => expect((await state())?.bounds.width).toBeGreaterThan(bounds.width))
  await page.getByTitle('Restore').click()
  await until(async () => expect(await state()).toMatchObject({ bounds }))
})

it('keeps what pages have stored when everything ends at once', async () => {
  const page = await start()
  await page.evaluate(() => localStorage.setItem('note', 'kept'))
  // The browser writes `localStorage` to disk with a delay, and a killed process can't catch up on
  // it. The pause gives that write its time, so the test covers a sudden end some seconds after
  // storing, not right after it.
  await new Promise(resolve => setTimeout(resolve, 2500))
  await app.shell.kill()
  await app.restart()
  const next = await app.window('main')
  expect(await next.evaluate(() => localStorage.getItem('note'))).toBe('kept')
})

/**
 * On macOS a closed window is only hidden and the process runs on. Elsewhere closing the window
 * ends the application.
 */
async function expectClosed(system: string) {
  if (system === 'darwin') {
    await until(async () => expect(await state()).toMatchObject({ visible: false }))
    return
  }
  await expectEnd()
}

/**
 * A hang makes the timer win the race after 20 seconds. The value is then 'still running' instead
 * of the exit code 0, and the failure shows the application's output.
 */
async function expectEnd() {
  const late = new Promise(resolve => setTimeout(resolve, 20_000, 'still running'))
  expect(await Promise.race([app.exited, late]), app.output).toBe(0)
}

/**
 * Full screen needs a real display. Only Linux without `DISPLAY` skips the test.
 */
const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY)

it.runIf(hasDisplay)('hides on macOS, also from full screen, and comes back', async () => {
  const page = await start({ system: 'darwin' })
  await page.evaluate(() => document.documentElement.requestFullscreen())
  await until(async () => expect(await state()).toMatchObject({ fullScreen: true }))
  // The shell's state tells only of the window. The corner radius of 0px shows that the page has
  // followed into full screen too.
  const corner = () =>
    page.evaluate(() => getComputedStyle(document.querySelector('.application')!).borderRadius)
  await until(async () => expect(await corner()).toBe('0px'))
  // Closing has to leave full screen as well as hide the window, so both are expected in the same
  // state.
  await page.evaluate(() => desktopBridge.window.close())
  await until(async () =>
    expect(await state()).toMatchObject({ visible: false, fullScreen: false }),
  )
  await app.shell.activate()
  await until(async () => expect(await state()).toMatchObject({ visible: true, focused: true }))
})

it('brings the first window forward when it is started again', async () => {
  const page = await start()
  await page.evaluate(() => desktopBridge.window.minimize())
  await until(async () => expect(await state()).toMatchObject({ minimized: true }))
  // The second start has a user data folder that is in use and no service of its own. It is
  // expected to fail; its effect shows in the first instance, whose window is restored and focused
  // without a second one opening.
  await expect(launch({ userData: app.userData, service: false })).rejects.toThrow()
  await until(async () => expect(await state()).toMatchObject({ minimized: false, focused: true }))
  expect(await app.shell.windows()).toHaveLength(1)
})

it('carries the language to the other windows and over a restart', async () => {
  const main = await start({
    main: join(import.meta.dirname, 'second-window.cjs'),
    // A Chinese regional format doesn't make the language Chinese.
    env: { LC_TIME: 'zh_CN.UTF-8' },
  })
  const other = await app.window('floating-ball')
  for (const page of [main, other]) {
    await page.evaluate(() => {
      Object.assign(globalThis, { seen: [] })
      desktopBridge.lang.onLangChanged(language => seen.push(language))
    })
  }
  // The cast gets the capitals past the type. Both calls together may announce the language just
  // once to the main window, as 'zh-cn'. The window that made the change isn't told, which is
  // checked only after the other has heard of it.
  await other.evaluate(() => {
    desktopBridge.lang.updateLang('ZH-CN' as 'zh-cn')
    desktopBridge.lang.updateLang('zh-cn')
  })
  await until(async () => expect(await requests(main)).toEqual(['zh-cn']))
  expect(await requests(other)).toEqual([])

  await app.restart()
  const page = await app.window('main')
  expect(await page.evaluate(() => desktopBridge.lang.getCurrentLang())).toBe('zh-cn')
  const file = join(app.userData, 'language-config.json')
  expect(readFileSync(file, 'utf8')).toBe('{\n  "language": "zh-cn"\n}')

  // A folder in the file's place makes saving fail, and `updateLang` has to report that with
  // false. It needs `recursive` to be removed again.
  rmSync(file)
  mkdirSync(file)
  expect(await page.evaluate(() => desktopBridge.lang.updateLang('en-us'))).toBe(false)
  rmSync(file, { recursive: true })

  // A broken file counts as none: the language is the system's again.
  writeFileSync(file, '{"language": "zh-')
  await app.restart()
  await app.window('main')
  await until(() => expect(readFileSync(file, 'utf8')).toContain('en-us'))
})

it('stays on its own pages, whatever is clicked, dropped or opened', async () => {
  const page = await start()
  const { origin } = service
  const address = page.url()
  // The origin is passed as an argument, since the function runs in the page and can't reach
  // variables of the test.
  await page.evaluate(origin => {
    const click = (href: string, target = '') => {
      const link = Object.assign(document.createElement('a'), { href, target })
      document.body.append(link)
      link.click()
    }
    click(`${origin}/web/privacy`)
    click(`${origin}/web/agreement`, '_blank')
    click('file:///etc/passwd', '_blank')
    const files = new DataTransfer()
    files.items.add(new File(['<h1>dropped</h1>'], 'page.html', { type: 'text/html' }))
    document.body.dispatchEvent(new DragEvent('drop', { dataTransfer: files, bubbles: true }))
    desktopBridge.shell.openExternal('http://example.com/')
    desktopBridge.shell.openExternal('file:///etc/passwd')
    desktopBridge.shell.openExternal('no address')
    // A permitted address comes last, after those that must be refused. Of all the attempts only
    // the three https pages of the service may show up among the opened links.
    desktopBridge.shell.openExternal(`${origin}/web/mobile`)
  }, origin)
  await until(async () => {
    const { links } = await app.shell.opened()
    expect(links.toSorted()).toEqual(
      ['agreement', 'mobile', 'privacy'].map(name => `${origin}/web/${name}`),
    )
  })
  // Neither the links nor the dropped file may have moved the page, and the `_blank` targets may
  // not have opened a window.
  expect(page.url()).toBe(address)
  expect(await app.shell.windows()).toHaveLength(1)
})

it('saves what a page downloads, and tells of a file that did not come', async () => {
  const page = await start()
  const download = (href: string, name: string) =>
    page.evaluate(
      ([href, download]) => Object.assign(document.createElement('a'), { href, download }).click(),
      [href, name],
    )
  const file = `${service.origin}/files/bytes/30000/terms.xlsx`
  const terms = await savedFile(app, () => download(file, 'terms.xlsx'))
  expect(terms).toMatchObject({ name: 'terms.xlsx', content: { length: 30000 } })
  // A blob address exists only within the page, so this download has no server behind it.
  const note = await page.evaluate(() => URL.createObjectURL(new Blob(['a note'])))
  const { name, content } = await savedFile(app, () => download(note, 'note.txt'))
  expect([name, content.toString()]).toEqual(['note.txt', 'a note'])

  const failures = page.getByText('Download failed, please try again')
  const fails = async (href: string) => {
    // The notice of the previous failure has to be gone first, or it would pass for the one
    // expected now.
    await failures.waitFor({ state: 'detached' })
    await download(href, 'gone.xlsx')
    await failures.waitFor()
  }
  await fails(`${service.origin}/nowhere/gone.xlsx`)
  await fails('https://localhost:9/gone.xlsx')
  // With a file in place of the download folder, even the address that worked before can't be
  // saved.
  rmSync(app.downloads, { recursive: true })
  writeFileSync(app.downloads, 'no folder')
  await fails(file)
})

it('fetches files for the pages through one redirect at most', async () => {
  const page = await start()
  // Gives the length and two bytes, or the message of the error. The served bytes count up to 250
  // and begin again at 0, so 250 and 0 at these places show that the content is in order. An empty
  // file has neither byte.
  const get = (path: string) =>
    page.evaluate(
      address =>
        desktopBridge.app.fetchBinary(address).then(
          bytes => [bytes.length, bytes[250], bytes[251]],
          error => error.message,
        ),
      service.origin + path,
    )
  expect(await get('/files/bytes/70000')).toEqual([70000, 250, 0])
  expect(await get('/files/bytes/0')).toEqual([0, undefined, undefined])
  expect(await get('/files/redirect/1?to=/files/bytes/300')).toEqual([300, 250, 0])
  // The first redirect is followed, but the second is not, so its own status 302 becomes the
  // error.
  expect(await get('/files/redirect/2?to=/files/bytes/300')).toBe('fetch failed: 302')
  expect(await get('/nowhere')).toBe('fetch failed: 404')
  // Success would be an array of three entries. A body that was cut short must give an error
  // message instead of the part that came.
  expect(await get('/files/bytes/1000?cut=10')).not.toHaveLength(3)
  // `fetchBinary` insists on https, while the language configuration below can be had with an http
  // address.
  const refused = page.evaluate(() => desktopBridge.app.fetchBinary('http://localhost/'))
  await expect(refused).rejects.toThrow('https')
  const languages = await page.evaluate(
    address => desktopBridge.aiSimultaneousInterpretation.downloadLanguageConfig(address),
    `${service.origin.replace('https', 'http')}/files/bytes/300`,
  )
  expect(languages).toHaveLength(300)
})
