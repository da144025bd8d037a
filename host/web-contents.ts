/*
 * Drives one Chromium page through DevTools protocol sessions and offers it with the methods and
 * events of Electron's `webContents`. `open()` or the first `loadURL()` creates the page, then
 * listeners and settings are put in place before it is allowed to run. The page speaks through a
 * binding named after `#channel`, and `#post()` answers into the script context that last reported
 * `started`. `#leaving` records who started a navigation, which decides whether a `beforeunload`
 * question is answered here or passed on as a wish to close.
 */
import { randomUUID } from 'node:crypto'
import { pathToFileURL } from 'node:url'
import type {
  Input,
  IpcMainEvent,
  IpcMainInvokeEvent,
  WebContents,
  WebPreferences,
  WindowOpenHandlerResponse,
} from 'electron'
import { toBrowser, toShell } from './addresses'
import { appInfo } from './app-info'
import type { Session } from './cdp'
import { createCodec } from './codec'
import { HostEvent } from './event'
import { ipcMain } from './ipc'
import { emitterOf, offered } from './not-offered'
import { pageCode } from './page-code'
import { grantPermissions } from './permissions'
import { browser, runningBrowser } from './runtime'
import { simulatedSystem, userAgentOverride } from './system'
import type { FromPage, ToPage } from './wire'

/**
 * The offset and length matter: the bytes may be a view of a part of a larger buffer.
 */
const codec = createCodec({
  encode: bytes => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: text => Uint8Array.from(Buffer.from(text, 'base64')),
})

const BLANK = 'about:blank'

/** The browser breaks off a message of 100 MB; each of these may double when it is quoted. */
const PIECE = 16_000_000

/**
 * Holds the contents from their construction until `destroy()`, so that `fromTarget()` can find
 * them by their page.
 */
const all = new Map<number, HostWebContents>()
let lastId = 0

type OpenHandler = Parameters<WebContents['setWindowOpenHandler']>[0]

/** Values that an application may give; the layer has no other kind of page. */
const fixed: Partial<Record<keyof WebPreferences, unknown>> = {
  contextIsolation: true,
  nodeIntegration: false,
  sandbox: true,
  spellcheck: false,
  webSecurity: true,
}
const free = new Set(['additionalArguments', 'backgroundThrottling', 'preload'])

function checkPreferences(preferences: WebPreferences) {
  for (const [name, value] of Object.entries(preferences)) {
    // A fixed preference passes only with exactly its listed value: `sandbox: true` is accepted,
    // `sandbox: false` throws. An unknown name passes if its value is undefined.
    if (free.has(name) || fixed[name as keyof WebPreferences] === value) continue
    throw new Error(`not offered by the host layer: webPreferences.${name} = ${value}`)
  }
  return preferences
}

/** The page of one window. */
export class HostWebContents extends emitterOf('webContents') {
  readonly id = ++lastId
  /**
   * Serves as a function name in code run in the page, where hyphens would be read as minus signs.
   */
  readonly #channel = `host${randomUUID().replaceAll('-', '')}`
  readonly #preferences: WebPreferences
  readonly #transparent: boolean
  #session: Session | undefined
  #opened: Promise<void> | undefined
  #target = ''
  #url = BLANK
  #loading = false
  #destroyed = false
  /** The script context that hears the shell; none while a document is being replaced. */
  #context: number | undefined
  /** Who sends the page elsewhere at the moment; the shell itself needs nobody's consent. */
  #leaving: 'no' | 'by itself' | 'by the shell' = 'no'
  #openHandler: OpenHandler | undefined
  #dark = false

  constructor(preferences: WebPreferences = {}, transparent = false) {
    super()
    this.#transparent = transparent
    // Throws before the contents are registered, so refused preferences leave no entry behind.
    this.#preferences = checkPreferences(preferences)
    all.set(this.id, this)
  }

  static fromTarget(id: string | undefined) {
    // An undefined id finds nothing, as `#target` is a string from the start.
    return [...all.values()].find(contents => contents.#target === id)
  }

  /** Makes the window's page; later calls find it there already. */
  open(url = BLANK) {
    // Callers that come while the page is being made share the same promise, and their own `url`
    // is ignored.
    this.#opened ??= this.#attach(url)
    return this.#opened
  }

  /** The page went although the application wants to keep it. */
  reopen() {
    // Replaces the promise, so that later calls wait for the new page. It gets a new target and
    // session but keeps the id, preferences and dark setting of these contents.
    this.#opened = this.#attach(this.getURL())
  }

  async #attach(url: string) {
    const chromium = await browser
    // The first document is the shell's doing too: neither `mayNavigate()` nor a `beforeunload`
    // question should trouble the application with it.
    this.expectNavigation()
    this.#loading = true
    this.#url = toBrowser(url)
    await grantPermissions(this as never, toShell(this.#url))
    const target = await chromium.open(this.#url)
    this.#target = target.id
    this.#session = target.session
    this.#listen(target.session)
    this.#prepare(target.session)
    // Must stay last: a page held at its start begins to run here, and needs the binding, the user
    // agent and the start script from its first document on.
    target.session.post('Runtime.runIfWaitingForDebugger')
    this.emit('attached', target)
  }

  /**
   * Asks at once and then every 500 ms until the session is reported as detached. The timer
   * doesn't keep the process alive.
   */
  async closeTarget() {
    await this.#opened
    const close = () =>
      runningBrowser()?.connection.browser.post('Target.closeTarget', { targetId: this.#target })
    close()
    // The browser forgets it when another document takes the page at that moment.
    const repeat = setInterval(() => {
      if (this.#session) close()
      else clearInterval(repeat)
    }, 500).unref()
  }

  #prepare(session: Session) {
    const { name, version, chromium, electron } = appInfo
    session.post('Page.enable')
    session.post('Runtime.enable')
    session.post('Page.setLifecycleEventsEnabled', { enabled: true })
    session.post('Inspector.enable')
    // Gives the page a function of this name, whose calls arrive as `Runtime.bindingCalled` in
    // `#listen()`.
    session.post('Runtime.addBinding', { name: this.#channel })
    session.post(
      'Emulation.setUserAgentOverride',
      userAgentOverride({ name, version, chromium, electron }),
    )
    // `setDark()` may have been called before there was a session, when it could only store the
    // value.
    this.setDark(this.#dark)
    if (this.#transparent) {
      const color = { r: 0, g: 0, b: 0, a: 0 }
      session.post('Emulation.setDefaultBackgroundColorOverride', { color })
    }
    // Hides Node's own `process` within this method, hence `globalThis` for the real one.
    const process = {
      platform: simulatedSystem(),
      arch: globalThis.process.arch,
      argv: ['electron', ...(this.#preferences.additionalArguments ?? [])],
      versions: { node: globalThis.process.versions.node, chrome: chromium, electron },
      env: {},
    }
    // Runs in each new document ahead of the page's own scripts, so the connection to the shell is
    // there again after a navigation.
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: pageCode(
        { channel: this.#channel, transparent: this.#transparent, process },
        this.#preferences.preload,
      ),
    })
  }

  #listen(session: Session) {
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== this.#channel) return
      this.#receive(codec.decode(payload) as FromPage, executionContextId)
    })
    session.on('Page.frameRequestedNavigation', ({ frameId }) => {
      // The main frame has the same id as its target, which leaves out embedded frames. A
      // navigation by the shell keeps its mark, as it needs no consent.
      if (frameId === this.#target && this.#leaving === 'no') this.#leaving = 'by itself'
    })
    session.on('Page.frameClearedScheduledNavigation', ({ frameId }) => {
      if (frameId === this.#target && this.#leaving === 'by itself') this.#leaving = 'no'
    })
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === this.#target) this.#loading = true
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      // Embedded frames and a stop without a preceding start are ignored, so `did-stop-loading`
      // comes once for each load.
      if (frameId !== this.#target || !this.#loading) return
      this.#loading = false
      // The shell's way elsewhere ends with the next document: this may be the end of an earlier load.
      if (this.#leaving === 'by itself') this.#leaving = 'no'
      this.emit('did-stop-loading')
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== this.#target) return
      this.#url = frame.url + (frame.urlFragment ?? '')
      this.#leaving = 'no'
      this.emit('did-navigate', new HostEvent(), this.getURL(), 200, 'OK')
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url, navigationType }) => {
      if (frameId !== this.#target) return
      this.#url = url
      // A page may change its address by itself at any moment.
      if (navigationType !== 'historyApi') this.#leaving = 'no'
    })
    session.on('Page.loadEventFired', () => this.emit('did-finish-load'))
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId === this.#target && name === 'firstPaint') this.emit('first-paint')
    })
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      const answer = (accept: boolean) => session.post('Page.handleJavaScriptDialog', { accept })
      // A page on its way elsewhere may leave without asking. Otherwise the question means that
      // the window is to close, and whoever hears `close-asked` must call `answer`, as the dialog
      // stays open until then.
      if (this.#leaving !== 'no') answer(true)
      else this.emit('close-asked', answer)
    })
    session.on('Inspector.targetCrashed', () => {
      // Without a context `#post()` drops its messages, until a new document reports `started`.
      this.#context = undefined
      this.#loading = false
      this.emit('render-process-gone', new HostEvent(), { reason: 'crashed', exitCode: 5 })
    })
    session.on('Target.detachedFromTarget', () => {
      // This is also what ends the repeated attempts of `closeTarget()`.
      this.#session = undefined
      this.#context = undefined
      this.emit('target-gone')
    })
  }

  #receive(message: FromPage, context: number) {
    if (message[0] === 'started') {
      // `started` is the one message accepted from an unknown context, which then becomes the
      // current one.
      this.#context = context
      this.#url = message[1]
      // Chromium asks before it closes a window only if somebody has touched the page.
      this.#session?.post('Runtime.evaluate', { expression: '0', userGesture: true })
      return
    }
    // Something sent late by the document before, or by another context, is dropped.
    if (context !== this.#context) return
    switch (message[0]) {
      case 'key':
        return this.#pressKey(message[1])
      case 'send':
        return ipcMain.receive(message[1], this.#ipcEvent() as IpcMainEvent, message[2])
      case 'invoke':
        return void this.#answer(message[1], message[2], message[3])
      case 'open':
        return this.openWindow(toShell(message[1]))
      case 'navigate':
        return this.#followAddress(message[1])
      case 'drop':
        return void this.#followDroppedFile().catch(() => {})
      case 'repainted':
        return void this.emit('repainted')
      case 'drag':
        this.emit('drag', message[1], message[2], message[3])
    }
  }

  /** Comes after the page's own event, which Electron would hold back until now. */
  #pressKey(input: Input) {
    const event = new HostEvent()
    this.emit('before-input-event', event, input)
    // The application comes first: if a listener prevents the default, the menu never learns of
    // the key.
    if (!event.defaultPrevented) this.emit('menu-key', input)
  }

  #ipcEvent() {
    const senderFrame = offered('senderFrame', { url: this.getURL() })
    return offered('event', { sender: this, senderFrame }) as unknown
  }

  async #answer(id: number, channel: string, args: unknown[]) {
    // Remembered before the wait: if another document has started by the time the handler is done,
    // the answer is dropped instead of reaching a page that never asked.
    const context = this.#context
    const tell = (answer: ToPage) => {
      if (context === this.#context) this.#post(answer)
    }
    try {
      const value = await ipcMain.answer(channel, this.#ipcEvent() as IpcMainInvokeEvent, args)
      tell(['done', id, value])
    } catch (error) {
      // The error is turned into text: a handler for `save` that throws `new Error('full')` gives
      // "Error invoking remote method 'save': Error: full".
      tell(['failed', id, `Error invoking remote method '${channel}': ${error}`])
    }
  }

  #post(message: ToPage) {
    // Messages are not kept for later: what is sent before the page has reported `started` is
    // lost.
    if (this.#context === undefined) return
    const text = codec.encode(message)
    // A text of 40,000,000 characters goes out as pieces of 16, 16 and 8 million, and only the
    // third has `isLast` set.
    for (let start = 0; start < text.length; start += PIECE) {
      const isLast = start + PIECE >= text.length
      this.#session?.post('Runtime.callFunctionOn', {
        functionDeclaration: `function (piece, isLast) { ${this.#channel}(piece, isLast) }`,
        executionContextId: this.#context,
        arguments: [{ value: text.slice(start, start + PIECE) }, { value: isLast }],
      })
    }
  }

  /** The shell, or a test in its place, is about to send the page elsewhere. */
  expectNavigation() {
    this.#leaving = 'by the shell'
  }

  /** Asks whether the page may go elsewhere by itself. */
  mayNavigate(address: string, redirected = false) {
    if (this.#leaving === 'by the shell') return true
    const url = toShell(address)
    const event = Object.assign(new HostEvent(), { url, isSameDocument: false, isMainFrame: true })
    // Listeners run during `emit()`, so their `preventDefault()` is already known on the next
    // line. It has to be called synchronously.
    this.emit(redirected ? 'will-redirect' : 'will-navigate', event, url, false, true)
    return !event.defaultPrevented
  }

  #followAddress(url: string) {
    // Once allowed, the navigation is carried out as one by the shell, so the application isn't
    // asked a second time.
    if (this.mayNavigate(url)) void this.loadURL(url).catch(() => {})
  }

  async #followDroppedFile() {
    // Without `returnByValue` the result is a handle to the object in the page, which
    // `DOM.getFileInfo` needs to tell the file's path.
    const { result } = await this.#session!.send('Runtime.evaluate', {
      expression: `${this.#channel}.handed`,
    })
    const { path } = await this.#session!.send('DOM.getFileInfo', { objectId: result.objectId! })
    if (path) this.#followAddress(pathToFileURL(path).href)
  }

  openWindow(url: string) {
    const details = {
      url,
      frameName: '',
      features: '',
      disposition: 'new-window' as const,
      referrer: { url: '', policy: 'default' as const },
    }
    // Without a handler windows are allowed. Nothing is created here: whoever hears `open-window`
    // has to do it, and a denial passes silently.
    const answer: WindowOpenHandlerResponse = this.#openHandler?.(details) ?? { action: 'allow' }
    if (answer.action === 'allow') {
      this.emit('open-window', url, answer.overrideBrowserWindowOptions)
    }
  }

  setWindowOpenHandler(handler: OpenHandler) {
    this.#openHandler = handler
  }

  send(channel: string, ...args: unknown[]) {
    if (this.#destroyed) throw new TypeError('Object has been destroyed')
    this.#post(['event', channel, args])
  }

  async loadURL(url: string) {
    if (!this.#opened) {
      // The listener is set before the page is made, or a quick load could end unheard. `open()`
      // itself loads the address, so no `Page.navigate` follows.
      const loaded = this.#whenLoaded(url)
      await this.open(url)
      return loaded
    }
    await this.#opened
    const loaded = this.#whenLoaded(url)
    this.expectNavigation()
    this.#session?.post('Page.navigate', { url: toBrowser(url) })
    return loaded
  }

  #whenLoaded(url: string) {
    return new Promise<void>((resolve, reject) => {
      this.once('did-stop-loading', () => {
        // Chromium shows a failed load as an error page of its own, recognised by this scheme. The
        // message carries the same general code whatever the cause.
        if (this.#url.startsWith('chrome-error:'))
          reject(new Error(`ERR_FAILED (-2) loading '${url}'`))
        else resolve()
      })
    })
  }

  reload() {
    this.expectNavigation()
    this.#session?.post('Page.reload')
  }

  /** Unlike that of the contents themselves, its `executeJavaScript` doesn't wait for the end of the loading. */
  get mainFrame() {
    return offered('webContents.mainFrame', {
      executeJavaScript: (code: string) => this.#evaluate(code),
    })
  }

  async #evaluate(code: string): Promise<unknown> {
    await this.#opened
    if (!this.#session) throw new Error('Script failed to execute: the page has gone')
    // A promise is awaited in the page, and the result comes back as a copy, so it must be
    // serialisable. An exception there becomes a rejection here.
    const { result, exceptionDetails } = await this.#session.send('Runtime.evaluate', {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
    return result.value
  }

  downloadURL(url: string) {
    this.emit('download', url)
  }

  setDark(dark: boolean) {
    // Kept for `#prepare()`, which applies it to a page that is made later or again.
    this.#dark = dark
    this.#session?.post('Emulation.setEmulatedMedia', {
      features: [{ name: 'prefers-color-scheme', value: dark ? 'dark' : 'light' }],
    })
  }

  forcefullyCrashRenderer() {
    // Repeated every 200 ms until the crash is reported or the contents are destroyed.
    const crash = () => this.#session?.post('Page.crash')
    // A process that is only just starting doesn't hear it.
    const repeat = setInterval(crash, 200)
    for (const end of ['render-process-gone', 'destroyed']) {
      this.once(end, () => clearInterval(repeat))
    }
    crash()
  }

  getURL() {
    return toShell(this.#url)
  }

  isDestroyed() {
    return this.#destroyed
  }

  destroy() {
    if (this.#destroyed) return
    // Set before the event, so listeners already see `isDestroyed()` as true; a second call does
    // nothing.
    this.#destroyed = true
    all.delete(this.id)
    this.emit('destroyed')
  }
}
