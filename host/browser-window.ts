/*
 * Gives Electron's BrowserWindow on top of a desktop surface, which moves and shows the window,
 * and web contents, which hold its page. Commands go to the surface, and what it reports comes
 * back through #update, which stores the new state and emits the matching events. The look is what
 * the application asked for, the state what has become of it. Every way to close except destroy
 * goes through #mayClose, and #end finishes them all. A window stands in the shared set windows
 * from its constructor to #end, and windowEvents tells the app about openings, refusals and the
 * last end.
 */
import type { BrowserWindow, BrowserWindowConstructorOptions, Input, Rectangle } from 'electron'
import type { Target } from './chromium'
import { createSurface } from './desktop'
import type { Surface, WindowLook, WindowState } from './desktop/surface'
import { download } from './downloads'
import { HostEvent } from './event'
import { roleOfKey } from './menu'
import { emitterOf } from './not-offered'
import { screen } from './screen'
import { simulatedSystem } from './system'
import { HostWebContents } from './web-contents'
import { dock, windowEvents, windows } from './window-list'

let lastId = 0

type MessageHook = (wParam: Buffer, lParam: Buffer) => void
const WM_SYSCOMMAND = 0x112
const SC_MAXIMIZE_BY_TITLE = 0xf032

export class HostBrowserWindow extends emitterOf('BrowserWindow') {
  readonly id = ++lastId
  readonly webContents: HostWebContents
  readonly #surface: Surface
  readonly #look: WindowLook
  readonly #state: WindowState
  readonly #messageHooks = new Map<number, MessageHook>()
  #destroyed = false
  #simpleFullScreen = false
  /** Whether the Dock was hidden when the window covered its display. */
  #foundDock = false
  /** The application has agreed to the end of this window. */
  #closing = false
  #dragged: { x: number; y: number; bounds: Rectangle } | undefined

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super()
    // Has to come before #firstBounds, which reads the minimum size. Without an explicit frame
    // option, a titleBarStyle such as hiddenInset removes the frame, and no style at all keeps it.
    this.#look = {
      frame: options.frame ?? !options.titleBarStyle?.startsWith('hidden'),
      transparent: options.transparent ?? false,
      resizable: options.resizable ?? true,
      focusable: options.focusable ?? true,
      skipTaskbar: options.skipTaskbar ?? false,
      alwaysOnTop: options.alwaysOnTop ?? false,
      ignoreMouse: false,
      alwaysDrawn: options.webPreferences?.backgroundThrottling === false,
      opacity: options.opacity ?? 1,
      minimumSize: [options.minWidth ?? 0, options.minHeight ?? 0],
    }
    this.#state = {
      bounds: this.#firstBounds(options),
      visible: false,
      minimized: false,
      maximized: false,
      fullScreen: false,
      focused: false,
    }
    this.#surface = createSurface(this.#state.bounds, this.#look, change => this.#update(change))
    this.webContents = new HostWebContents(options.webPreferences, options.transparent)
    // Listens before anyone hears of the window, since a listener of created may already load a
    // page.
    this.#listen()
    windows.add(this)
    windowEvents.emit('created', this)
    if (options.show !== false) this.show()
    // Usually an address follows at once, and the window opens with it.
    setImmediate(() => this.webContents.open())
  }

  static getAllWindows() {
    return [...windows]
  }

  static fromWebContents(contents: object) {
    return HostBrowserWindow.getAllWindows().find(item => item.webContents === contents) ?? null
  }

  /**
   * Centres on the work area where no position is given: 800 by 600 on a work area of 1920 by 1040
   * at 0, 0 gives x 560 and y 220.
   */
  #firstBounds({ width = 800, height = 600, x, y }: BrowserWindowConstructorOptions): Rectangle {
    const { workArea } = screen.getPrimaryDisplay()
    const [minWidth, minHeight] = this.#look.minimumSize
    return {
      x: x ?? Math.round(workArea.x + (workArea.width - width) / 2),
      y: y ?? Math.round(workArea.y + (workArea.height - height) / 2),
      width: Math.max(width, minWidth),
      height: Math.max(height, minHeight),
    }
  }

  #listen() {
    const contents = this.webContents
    contents.on('attached', (target: Target) => void this.#surface.attach(target))
    contents.on('repainted', () => void this.#surface.reshape().catch(() => {}))
    contents.once('first-paint', () => {
      // A page may still paint while its window goes.
      if (!this.#destroyed) this.emit('ready-to-show')
    })
    contents.on('close-asked', (answer: (close: boolean) => void) => answer(this.#mayClose()))
    contents.on('target-gone', () => this.#lostTarget())
    contents.on('menu-key', (input: Input) => this.#choose(roleOfKey(input)))
    contents.on('drag', (step: string, x: number, y: number) => this.#drag(step, { x, y }))
    contents.on('open-window', (url: string, options?: BrowserWindowConstructorOptions) => {
      void new HostBrowserWindow(options).loadURL(url)
    })
    contents.on('download', (url: string) => void download(url, contents))
  }

  #update(change: Partial<WindowState>) {
    if (this.#destroyed) return
    const now = this.#state
    // A shallow copy is enough as long as the surface reports new bounds as a new object; bounds
    // changed in place would compare equal, and move and resize would not be emitted.
    const before = { ...now }
    // Stored before the first event, so that a listener that asks isVisible or getBounds gets the
    // new answer.
    Object.assign(now, change)
    const tell = (key: keyof WindowState, on: string, off: string) => {
      if (before[key] !== now[key]) this.emit(now[key] ? on : off)
    }
    tell('visible', 'show', 'hide')
    tell('minimized', 'minimize', 'restore')
    tell('maximized', 'maximize', 'unmaximize')
    tell('fullScreen', 'enter-full-screen', 'leave-full-screen')
    tell('focused', 'focus', 'blur')
    const { bounds } = before
    if (bounds.x !== now.bounds.x || bounds.y !== now.bounds.y) this.emit('move')
    if (bounds.width !== now.bounds.width || bounds.height !== now.bounds.height)
      this.emit('resize')
  }

  /**
   * Counts from the start of the drag, not from the last step: with the window at 100, 50, a
   * pointer that goes from 500, 300 to 520, 290 puts it at 120, 40. Moves without a start are
   * ignored.
   */
  #drag(step: string, pointer: { x: number; y: number }) {
    if (step === 'start') this.#dragged = { ...pointer, bounds: this.getBounds() }
    if (step === 'end') this.#dragged = undefined
    if (step === 'double') this.#doubleClickTitle()
    if (step !== 'move' || !this.#dragged || this.isMaximized() || this.isFullScreen()) return
    const { x, y, bounds } = this.#dragged
    this.#surface.setBounds({
      ...bounds,
      x: bounds.x + pointer.x - x,
      y: bounds.y + pointer.y - y,
    })
  }

  /** Windows doesn't maximise a transparent window by itself. */
  #doubleClickTitle() {
    if (simulatedSystem() === 'win32') {
      const command = Buffer.alloc(8)
      // The bytes are 32 f0 and then zeros, as a hook reads them from a little-endian 64-bit
      // wParam.
      command.writeUInt32LE(SC_MAXIMIZE_BY_TITLE)
      this.#messageHooks.get(WM_SYSCOMMAND)?.(command, Buffer.alloc(8))
      if (this.#look.transparent) return
    }
    if (!this.#look.resizable) return
    if (this.isMaximized()) this.unmaximize()
    else this.maximize()
  }

  #choose(role: ReturnType<typeof roleOfKey>) {
    if (role === 'quit') windowEvents.emit('quitChosen')
    if (role === 'close') this.close()
    if (role === 'minimize') this.minimize()
    if (role === 'reload' || role === 'forceReload') this.reload()
    if (role === 'togglefullscreen') this.setFullScreen(!this.isFullScreen())
  }

  /**
   * Keeps one callback for each message; a second replaces the first. Only the one for
   * WM_SYSCOMMAND is called, on a double click on the title while Windows is simulated.
   */
  hookWindowMessage(message: number, callback: MessageHook) {
    this.#messageHooks.set(message, callback)
  }

  /** The listeners of "close" may keep the window. */
  #mayClose() {
    // Once agreed, the question isn't put again, so close is not emitted a second time when the
    // target's end is reported.
    if (this.#closing) return true
    const event = new HostEvent()
    this.emit('close', event)
    this.#closing = !event.defaultPrevented
    if (!this.#closing) windowEvents.emit('closeCancelled')
    return this.#closing
  }

  #lostTarget() {
    // After destroy the work is already done when the target goes.
    if (this.#destroyed) return
    // The browser doesn't ask while a page loads or after it has crashed: ask now, and open it again.
    if (this.#mayClose()) this.#end()
    else this.webContents.reopen()
  }

  #end() {
    // Comes before #destroyed is set, as #update does nothing afterwards and blur would be
    // missing.
    this.#update({ focused: false })
    this.#surface.detach()
    this.#destroyed = true
    windows.delete(this)
    this.webContents.destroy()
    this.emit('closed')
    // A listener of closed may have opened another window, and then this was not the last.
    if (windows.size === 0) windowEvents.emit('allClosed')
  }

  /** Using a window after its end is an error, as it is in Electron. */
  get #alive() {
    if (this.#destroyed) throw new TypeError('Object has been destroyed')
    return this.#surface
  }

  get #now() {
    if (this.#destroyed) throw new TypeError('Object has been destroyed')
    return this.#state
  }

  #restyle(change: Partial<WindowLook>) {
    Object.assign(this.#look, change)
    this.#alive.setLook(this.#look)
  }

  close() {
    // #alive throws here if the window has ended. Otherwise the window stays until its target has
    // gone, when #lostTarget calls #end.
    if (!this.#alive || this.#closing || !this.#mayClose()) return
    this.webContents.closeTarget()
  }

  destroy() {
    if (this.#destroyed) return
    // Agreed without asking: the listeners of close have no say, and #end doesn't wait for the
    // browser.
    this.#closing = true
    this.webContents.closeTarget()
    this.#end()
  }

  isDestroyed() {
    return this.#destroyed
  }

  loadURL(url: string) {
    if (this.#destroyed) throw new TypeError('Object has been destroyed')
    return this.webContents.loadURL(url)
  }

  reload() {
    this.webContents.reload()
  }

  show() {
    this.#alive.show(this.#look.focusable)
  }

  showInactive() {
    this.#alive.show(false)
  }

  hide() {
    this.#alive.hide()
  }

  focus() {
    this.#alive.focus()
  }

  blur() {
    this.#alive.blur()
  }

  minimize() {
    this.#alive.minimize()
  }

  maximize() {
    this.#alive.maximize()
  }

  unmaximize() {
    // The surface has one restore for both states, so a window that is only minimised must not
    // reach it from here.
    if (this.isMaximized()) this.#alive.restore()
  }

  restore() {
    if (this.isMinimized() || this.isMaximized()) this.#alive.restore()
  }

  setFullScreen(on: boolean) {
    if (on !== this.isFullScreen()) this.#alive.setFullScreen(on)
  }

  /** Over the whole display, without a desktop of its own. */
  setSimpleFullScreen(on: boolean) {
    if (on === this.#simpleFullScreen) return
    this.#simpleFullScreen = on
    // Remembered so that leaving shows the Dock again only if it was visible on entry.
    if (on) this.#foundDock = dock.isHidden
    dock.isHidden = on || this.#foundDock
    if (on) this.setBounds(screen.getDisplayMatching(this.getBounds()).bounds)
  }

  /** To Windows a minimised window is a visible one. */
  isVisible() {
    const { visible, minimized } = this.#now
    return visible && (simulatedSystem() === 'win32' || !minimized)
  }

  isFocused() {
    return this.#now.focused
  }

  isMinimized() {
    return this.#now.minimized
  }

  isMaximized() {
    return this.#now.maximized
  }

  isFullScreen() {
    return this.#now.fullScreen
  }

  getBounds() {
    // A copy, so that callers can't alter the state.
    return { ...this.#now.bounds }
  }

  /**
   * Missing fields keep their present value, and rounding comes before the minimum: with a minimum
   * width of 400, 300.6 becomes 301 and then 400.
   */
  setBounds(bounds: Partial<Rectangle>) {
    const [minWidth, minHeight] = this.#look.minimumSize
    const next = { ...this.getBounds(), ...bounds }
    this.#alive.setBounds({
      x: Math.round(next.x),
      y: Math.round(next.y),
      width: Math.max(Math.round(next.width), minWidth),
      height: Math.max(Math.round(next.height), minHeight),
    })
  }

  setResizable(resizable: boolean) {
    this.#restyle({ resizable })
  }

  setAlwaysOnTop(alwaysOnTop: boolean) {
    this.#restyle({ alwaysOnTop })
  }

  setIgnoreMouseEvents(ignoreMouse: boolean) {
    this.#restyle({ ignoreMouse })
  }

  setOpacity(opacity: number) {
    this.#restyle({ opacity })
  }

  /** One workspace is all that the layer knows. */
  setVisibleOnAllWorkspaces() {}
}

/** Checks the methods against Electron's own; the emitter's part is typed too narrowly there. */
type Offered = Exclude<
  keyof HostBrowserWindow & keyof BrowserWindow,
  'webContents' | keyof NodeJS.EventEmitter
>
/**
 * Becomes never as soon as a shared member departs from Electron's type, and the next line no
 * longer compiles.
 */
type Matches = HostBrowserWindow extends Pick<BrowserWindow, Offered> ? true : never
true satisfies Matches
