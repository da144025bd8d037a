import type { Rectangle } from 'electron'
import type { Target } from '../chromium'
import { screen } from '../screen'
import { Outline } from './outline'
import type { ReportState, Surface, WindowLook, WindowState } from './surface'
import { type AtomName, ask, OFF_SCREEN, type XDisplay } from './x-display'
import type { XEvent } from './x11-types'

/** Names that every X server knows by number. */
const ATOM = 4
const CARDINAL = 6
const WM_HINTS = 35
const WM_NORMAL_HINTS = 40
const WM_SIZE_HINTS = 41

const POINTER_ROOT = 1
const ICONIC = 3
const STATIC_GRAVITY = 10
const REMOVE = 0
const ADD = 1

/** How long the window manager's news of an earlier state may still arrive after a request. */
const SETTLING = 400
/** Moves and resizes arrive in bursts; the last one counts. */
const BURST = 30

type Flag = 'minimized' | 'maximized' | 'fullScreen' | 'alwaysOnTop' | 'skipTaskbar'

const flagAtoms: Record<Flag, AtomName[]> = {
  minimized: ['_NET_WM_STATE_HIDDEN'],
  maximized: ['_NET_WM_STATE_MAXIMIZED_HORZ', '_NET_WM_STATE_MAXIMIZED_VERT'],
  fullScreen: ['_NET_WM_STATE_FULLSCREEN'],
  alwaysOnTop: ['_NET_WM_STATE_ABOVE'],
  skipTaskbar: ['_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER'],
}

/** A window under an X server's window manager. */
export class XSurface implements Surface {
  readonly #display: XDisplay
  readonly #tell: ReportState
  readonly #state: Pick<WindowState, 'minimized' | 'maximized' | 'fullScreen'> = {
    minimized: false,
    maximized: false,
    fullScreen: false,
  }
  #bounds: Rectangle
  #look: WindowLook
  #window: number | undefined
  #detached = false
  #outline: Outline | undefined
  #shown: 'no' | 'active' | 'inactive' = 'no'
  /** The window manager's latest word, which may be about a time before the last request. */
  #active = false
  #settledAt = 0
  /** Asked to minimise or to come back, the window manager has yet to say that it did, however busy it is. */
  #awaitsIcon = false
  #reading: NodeJS.Timeout | undefined

  constructor(display: XDisplay, bounds: Rectangle, look: WindowLook, report: ReportState) {
    this.#display = display
    this.#bounds = bounds
    this.#look = look
    this.#tell = report
  }

  /** A window that is hidden or minimised has no focus, whatever news of it is still on the way. */
  #report(change: Partial<WindowState>) {
    const focused = this.#active && this.#shown !== 'no' && !this.#state.minimized
    this.#tell({ ...change, focused })
  }

  async attach({ window, session }: Target) {
    const id = await window
    if (id === undefined || this.#detached) return
    if (this.#look.transparent) this.#outline = new Outline(session)
    this.#outline?.resize(this.#bounds.width, this.#bounds.height)
    this.#window = id
    this.#display.watch(id, {
      onEvent: event => this.#receive(event),
      onFocus: active => {
        this.#active = active
        this.#report({})
      },
    })
    this.#place(id)
    if (this.#shown !== 'no') this.#map(id)
    // The page may have been complete before.
    await this.reshape().catch(() => {})
  }

  detach() {
    this.#detached = true
    clearTimeout(this.#reading)
    if (this.#window !== undefined) this.#display.unwatch(this.#window)
    this.#window = undefined
  }

  setBounds(bounds: Rectangle) {
    this.#bounds = bounds
    this.#expectChange({ bounds })
    if (this.#window === undefined) return
    this.#writeSizeHints(this.#window)
    this.#place(this.#window)
  }

  #place(window: number) {
    const x = this.#shown === 'no' ? OFF_SCREEN : this.#bounds.x
    this.#display.client.ConfigureWindow(window, { ...this.#bounds, x })
  }

  show(activate: boolean) {
    const before = this.#shown
    this.#shown = activate ? 'active' : 'inactive'
    this.#report({ visible: true })
    if (this.#window === undefined) return
    if (before === 'no') this.#map(this.#window)
    else if (activate) this.focus()
  }

  hide() {
    if (this.#shown === 'no') return
    this.#shown = 'no'
    this.#report({ visible: false })
    if (this.#window !== undefined) this.#display.withdraw(this.#window)
  }

  focus() {
    if (this.#shown === 'no' || this.#state.minimized) return
    this.#shown = 'active'
    if (this.#window === undefined) return
    this.#display.tell(this.#window, '_NET_ACTIVE_WINDOW', 2, 0, 0)
  }

  blur() {
    this.#display.client.SetInputFocus(POINTER_ROOT, 0)
  }

  minimize() {
    this.#expectChange({ minimized: true })
    if (this.#window !== undefined) this.#display.tell(this.#window, 'WM_CHANGE_STATE', ICONIC)
  }

  maximize() {
    this.#setFlag('maximized', true)
  }

  setFullScreen(on: boolean) {
    this.#setFlag('fullScreen', on)
  }

  restore() {
    if (!this.#state.minimized) {
      this.#setFlag('maximized', false)
      return
    }
    this.#expectChange({ minimized: false })
    if (this.#window === undefined || this.#shown === 'no') return
    this.#display.client.MapWindow(this.#window)
    this.focus()
  }

  setLook(look: WindowLook) {
    this.#look = { ...look }
    if (this.#window === undefined) return
    this.#writeLook(this.#window)
    this.#tellFlag('alwaysOnTop', look.alwaysOnTop)
    this.#tellFlag('skipTaskbar', look.skipTaskbar)
  }

  #setFlag(flag: 'maximized' | 'fullScreen', on: boolean) {
    this.#expectChange({ [flag]: on })
    this.#tellFlag(flag, on)
  }

  #tellFlag(flag: Flag, on: boolean) {
    if (this.#window === undefined) return
    const [first, second = 0] = flagAtoms[flag].map(name => this.#display.atoms[name])
    this.#display.tell(this.#window, '_NET_WM_STATE', on ? ADD : REMOVE, first!, second, 1)
  }

  /** Electron's getters answer at once, so a request counts as granted until the manager objects. */
  #expectChange(change: Partial<WindowState>) {
    this.#settledAt = performance.now() + SETTLING
    if (change.minimized !== undefined) this.#awaitsIcon = true
    const { minimized, maximized, fullScreen } = { ...this.#state, ...change }
    Object.assign(this.#state, { minimized, maximized, fullScreen })
    this.#report(change)
    this.#readSoon()
  }

  #receive({ name, atom, width, height, shaped }: XEvent) {
    const window = this.#window!
    // The browser takes the shape away whenever a window moves.
    if (name === 'ShapeNotify' && !shaped && this.#seen) this.#writeShape(window)
    if (name === 'ConfigureNotify' && this.#outline?.resize(width, height)) this.#writeShape(window)
    const { WM_STATE, _NET_WM_STATE } = this.#display.atoms
    if (atom === WM_STATE) this.#awaitsIcon = false
    if (atom === _NET_WM_STATE && this.#look.alwaysDrawn) void this.#keepDrawn().catch(() => {})
    if (name === 'ConfigureNotify' || atom === WM_STATE || atom === _NET_WM_STATE) this.#readSoon()
  }

  /** The browser goes on drawing a page that isn't called hidden, whatever has become of its window. */
  async #keepDrawn() {
    const window = this.#window!
    const { client, atoms } = this.#display
    const held = await this.#display.property(window, '_NET_WM_STATE')
    const rest = held.filter(atom => atom !== atoms._NET_WM_STATE_HIDDEN)
    if (rest.length === held.length) return
    client.ChangeProperty(0, window, atoms._NET_WM_STATE, ATOM, 32, rest)
  }

  #readSoon() {
    clearTimeout(this.#reading)
    const wait = Math.max(BURST, this.#settledAt - performance.now())
    this.#reading = setTimeout(() => void this.#read().catch(() => {}), wait)
  }

  /** Takes over what the window manager, or the user with its help, has made of the window. */
  async #read() {
    const window = this.#window
    if (window === undefined || this.#shown === 'no') return
    const { client, root, atoms } = this.#display
    const [{ width, height }, { destX: x, destY: y }, held, [icon]] = await Promise.all([
      ask<{ width: number; height: number }>(done => client.GetGeometry(window, done)),
      ask<{ destX: number; destY: number }>(done =>
        client.TranslateCoordinates(window, root, 0, 0, done),
      ),
      this.#display.property(window, '_NET_WM_STATE'),
      this.#display.property(window, 'WM_STATE'),
    ])
    if (this.#window !== window) return
    // Timers may run a moment early.
    if (performance.now() < this.#settledAt) return this.#readSoon()
    const has = (flag: Flag) => flagAtoms[flag].every(name => held.includes(atoms[name]))
    Object.assign(this.#state, {
      minimized: this.#awaitsIcon ? this.#state.minimized : icon === ICONIC,
      maximized: has('maximized'),
      fullScreen: has('fullScreen'),
    })
    const isNormal = !Object.values(this.#state).some(Boolean)
    if (isNormal) this.#bounds = { x, y, width, height }
    this.#report({
      ...this.#state,
      ...(!this.#state.minimized && { bounds: { x, y, width, height } }),
    })
  }

  /** Hands the window to the window manager, with everything that it reads at this moment. */
  #map(window: number) {
    const { client, atoms } = this.#display
    this.#settledAt = performance.now() + SETTLING
    this.#display.reveal(window)
    client.UnmapWindow(window)
    client.ChangeWindowAttributes(window, { overrideRedirect: false })
    this.#writeLook(window)
    this.#place(window)
    const flags: Record<Flag, boolean> = { ...this.#look, ...this.#state }
    const held = Object.entries(flagAtoms).flatMap(([flag, names]) =>
      flags[flag as Flag] ? names.map(name => atoms[name]) : [],
    )
    client.ChangeProperty(0, window, atoms._NET_WM_STATE, ATOM, 32, held)
    // Time 0 says that the user hasn't asked for this window, so it gets no focus.
    const asked = this.#shown === 'active' ? 1 : 0
    client.ChangeProperty(0, window, atoms._NET_WM_USER_TIME, CARDINAL, 32, [asked])
    client.MapWindow(window)
    // A manager that has seen the window before may put it back where it was.
    if (!Object.values(this.#state).some(Boolean)) this.#place(window)
    if (this.#state.minimized) this.#display.tell(window, 'WM_CHANGE_STATE', ICONIC)
    else if (this.#shown === 'active') this.focus()
  }

  #writeLook(window: number) {
    const { client, atoms } = this.#display
    const { frame, focusable, opacity } = this.#look
    const { _MOTIF_WM_HINTS, _NET_WM_WINDOW_OPACITY } = atoms
    const decorations = [2, 0, frame ? 1 : 0, 0, 0]
    client.ChangeProperty(0, window, _MOTIF_WM_HINTS, _MOTIF_WM_HINTS, 32, decorations)
    const input = [1 + 2, focusable ? 1 : 0, 1, 0, 0, 0, 0, 0, 0]
    client.ChangeProperty(0, window, WM_HINTS, WM_HINTS, 32, input)
    this.#writeSizeHints(window)
    const alpha = Math.round(opacity * 0xffffffff)
    client.ChangeProperty(0, window, _NET_WM_WINDOW_OPACITY, CARDINAL, 32, [alpha])
    this.#writeShape(window)
  }

  /** Windows can't be translucent here, but they need not be rectangles. */
  async reshape() {
    // A page that covers a display hides what is below, and would take long to measure.
    if (!this.#outline || screen.isWholeDisplay(this.#bounds)) return
    await this.#outline.measure()
    if (this.#window !== undefined && this.#shown !== 'no') this.#writeShape(this.#window)
  }

  /** What is to be seen of the window; nothing when that is all of it. */
  get #seen() {
    return this.#look.opacity === 0 ? [] : this.#outline?.areas
  }

  #writeShape(window: number) {
    const { Mask, Rectangles, Kind, Op } = this.#display.shape
    const touched = this.#look.ignoreMouse ? [] : undefined
    for (const [kind, areas] of [
      [Kind.Bounding, this.#seen],
      [Kind.Input, touched],
    ] as const) {
      if (areas) Rectangles(Op.Set, kind, window, 0, 0, areas)
      else Mask(Op.Set, kind, window, 0, 0, 0)
    }
  }

  #writeSizeHints(window: number) {
    const { x, y, width, height } = this.#bounds
    const { resizable, minimumSize } = this.#look
    const [minWidth, minHeight] = resizable ? minimumSize : [width, height]
    const [maxWidth, maxHeight] = resizable ? [0x7fff, 0x7fff] : [width, height]
    // Position, size, limits, and that the position is the page's own, whatever frame surrounds it.
    const given = 1 + 2 + 16 + 32 + 512
    const hints = new Array(18).fill(0)
    hints.splice(0, 9, given, x, y, width, height, minWidth, minHeight, maxWidth, maxHeight)
    hints[17] = STATIC_GRAVITY
    this.#display.client.ChangeProperty(0, window, WM_NORMAL_HINTS, WM_SIZE_HINTS, 32, hints)
  }
}
