import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Duplex } from 'node:stream'
import { Connection, type Session } from './cdp'
import { nextWindow } from './desktop'
import { findChromium } from './program'

/** Where the pages appear to live; the local service and Chromium both accept it as a secure origin. */
export const PAGE_ORIGIN = 'https://app.local'

/** Where the hub goes once it has to do what only a page of a secure origin may. */
const HUB_ORIGIN = 'https://hub.local'
export const HUB_PAGE = `${HUB_ORIGIN}/host-hub`

const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY)

/**
 * The first window only opens the others: what it opens has neither tabs nor an address bar. It
 * starts on a data URL, since a page of our own would race with the interception of requests.
 */
const HUB_START = 'data:text/html,<title>host</title>'

/** The browser keeps its own offers to itself: to save passwords, to translate, to complete forms. */
const preferences = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
}

function prepareProfile(profile: string) {
  const folder = join(profile, 'Default')
  const file = join(folder, 'Preferences')
  if (existsSync(file)) return
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, JSON.stringify(preferences))
}

function flags(profile: string, extra: readonly string[]) {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    `--app=${HUB_START}`,
    '--window-size=200,100',
    '--window-position=0,0',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    '--use-mock-keychain',
    '--disable-extensions',
    '--disable-sync',
    '--disable-component-update',
    '--disable-background-networking',
    '--disable-renderer-backgrounding',
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--autoplay-policy=no-user-gesture-required',
    ...(hasDisplay ? [] : ['--headless', '--screen-info={1600x900}']),
    // Chromium refuses to run as root with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...extra,
    ...(process.env.HOST_CHROMIUM_FLAGS?.split(' ').filter(Boolean) ?? []),
  ]
}

/** What the hub does for the shell. */
const permissions = [
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'windowManagement',
  'displayCapture',
] as const

export interface Target {
  id: string
  session: Session
  /** The window's number on an X server. */
  window: Promise<number | undefined>
}

/** The browser process and the hub page that opens windows in it. */
export class Chromium {
  readonly connection: Connection
  readonly process: ChildProcess
  readonly exited: Promise<void>
  readonly hub: Promise<Target>
  #hubReady: Promise<Session> | undefined
  /** Windows that were asked for and have not appeared yet, in order. */
  readonly #expected: ((target: Omit<Target, 'window'>) => void)[] = []

  constructor(profile: string, extraFlags: readonly string[]) {
    prepareProfile(profile)
    this.process = spawn(findChromium(), flags(profile, extraFlags), {
      // Under a locale that is not installed, downloads would lose every name that is not plain English.
      env: { ...process.env, LC_ALL: 'C.UTF-8' },
      stdio: ['ignore', 'ignore', process.env.HOST_DEBUG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
    })
    this.exited = new Promise(resolve => this.process.once('exit', () => resolve()))
    this.connection = new Connection(
      this.process.stdio[3] as Duplex,
      this.process.stdio[4] as Duplex,
    )
    this.hub = this.#next()
    this.#attach()
  }

  /** Opens a window. Its page waits until `Runtime.runIfWaitingForDebugger` is sent. */
  async open(url: string): Promise<Target> {
    const hub = await this.hub
    const target = this.#next()
    hub.session.post('Runtime.evaluate', {
      expression: `void open(${JSON.stringify(url)}, '', 'popup,noopener')`,
      userGesture: true,
    })
    return target
  }

  /** The next window, as the browser and the display each report it. */
  async #next(): Promise<Target> {
    const window = nextWindow(this.process.pid!)
    const target = await new Promise<Omit<Target, 'window'>>(resolve =>
      this.#expected.push(resolve),
    )
    return { ...target, window }
  }

  /** Runs code in the hub page, which stands in for what only a page can do, such as the clipboard. */
  async inHub(expression: string) {
    this.#hubReady ??= this.#prepareHub()
    const session = await this.#hubReady
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
    return result.value as unknown
  }

  async #prepareHub() {
    const { session } = await this.hub
    // Clipboard and displays answer only a focused page of a secure origin.
    session.post('Emulation.setFocusEmulationEnabled', { enabled: true })
    await session.send('Page.navigate', { url: HUB_PAGE })
    return session
  }

  async close() {
    this.connection.browser.post('Browser.close')
    const patience = setTimeout(() => this.process.kill('SIGKILL'), 5000)
    await this.exited
    clearTimeout(patience)
  }

  #attach() {
    const { browser } = this.connection
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      // Another conversation with the browser itself, such as a test's.
      if (targetInfo.type === 'browser') return
      const target = { id: targetInfo.targetId, session: this.connection.session(sessionId) }
      const expected = targetInfo.type === 'page' ? this.#expected.shift() : undefined
      if (expected) {
        expected(target)
        return
      }
      // A browser window that nobody asked for, for example by a shortcut of the browser.
      if (targetInfo.type === 'page') browser.post('Target.closeTarget', { targetId: target.id })
      target.session.post('Runtime.runIfWaitingForDebugger')
    })
    browser.on('Target.detachedFromTarget', ({ sessionId }) => {
      this.connection.session(sessionId).dispatch('Target.detachedFromTarget', { sessionId })
      this.connection.forget(sessionId)
    })
    browser.post('Browser.grantPermissions', {
      origin: HUB_ORIGIN,
      permissions: [...permissions] as never,
    })
    browser.post('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    })
  }
}
