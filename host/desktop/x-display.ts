import type { Rectangle } from 'electron'
// @ts-expect-error The package brings no types.
import untyped from 'x11'
import { XKeyboard } from './x-keyboard'
import type { Callback, ResourceExtension, ShapeExtension, X11, XClient, XEvent } from './x11-types'

const x11 = untyped as X11

const atomNames = [
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_SUPPORTING_WM_CHECK',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_PAGER',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_USER_TIME',
  '_NET_WM_WINDOW_OPACITY',
  '_NET_WORKAREA',
  'WM_CHANGE_STATE',
  'WM_STATE',
] as const

export type AtomName = (typeof atomNames)[number]

/** Turns a request's callback into a promise. */
export function ask<T>(request: (callback: Callback<T>) => void) {
  return new Promise<T>((resolve, reject) => {
    request((error, result) => (error ? reject(error) : resolve(result)))
  })
}

/** Where windows are drawn that nobody is to see yet. */
export const OFF_SCREEN = -20_000

/** How long a new window may stay unshown by the browser and the window manager. */
const UNSHOWN = 500

const Z_PIXMAP = 2
const ALL_PLANES = 0xffffffff

/** Gets a new window's number; nothing when the window has gone before anybody could use it. */
type WindowTaker = (window: number | undefined) => void

export interface WindowWatcher {
  onEvent(event: XEvent): void
  onFocus(focused: boolean): void
}

const { PropertyChange, StructureNotify, SubstructureNotify, SubstructureRedirect } = x11.eventMask

/** The X server, and what the layer has to know of the windows that the browser makes there. */
export class XDisplay {
  readonly client: XClient
  readonly root: number
  readonly shape: ShapeExtension
  readonly atoms: Record<AtomName, number>
  readonly keyboard: XKeyboard
  readonly #resources: ResourceExtension
  readonly #watchers = new Map<number, WindowWatcher>()
  /** Who waits for the next window that the browser makes. */
  readonly #expected: WindowTaker[] = []
  /** New windows that the browser hasn't shown yet, and who waits for each. */
  readonly #caught = new Map<number, WindowTaker>()
  /** Caught windows that the window manager had first. */
  readonly #takenBack = new Set<number>()
  /** New windows that the application hasn't shown yet, to which the manager may give the focus all the same. */
  readonly #unseen = new Set<number>()
  #browser: number | undefined
  /** What the numbers of the browser's windows have in common. */
  #browserClient: number | undefined
  #active = 0
  onWorkArea: () => void = () => {}

  private constructor(
    client: XClient,
    root: number,
    shape: ShapeExtension,
    resources: ResourceExtension,
    atoms: Record<AtomName, number>,
  ) {
    this.client = client
    this.root = root
    this.shape = shape
    this.#resources = resources
    this.atoms = atoms
    this.keyboard = new XKeyboard(client, root)
    client.ChangeWindowAttributes(root, { eventMask: PropertyChange | SubstructureNotify })
    client.on('event', event => this.#receive(event))
  }

  static async connect() {
    const { client, screen } = await ask(x11.createClient)
    // Requests about a window that has just gone fail, and nothing depends on them.
    client.on('error', () => {})
    const [shape, resources, ...ids] = await Promise.all([
      ask<ShapeExtension>(done => client.require('shape', done)),
      ask<ResourceExtension>(done => client.require('res', done)),
      ...atomNames.map(name => ask<number>(done => client.InternAtom(false, name, done))),
    ])
    const atoms = Object.fromEntries(atomNames.map((name, index) => [name, ids[index]!]))
    return new XDisplay(
      client,
      screen[0]!.root,
      shape,
      resources,
      atoms as Record<AtomName, number>,
    )
  }

  /** The browser's next window. It stays invisible and unmanaged until somebody shows it. */
  nextWindow(browser: number) {
    this.#browser = browser
    return new Promise<number | undefined>(resolve => this.#expected.push(resolve))
  }

  watch(window: number, watcher: WindowWatcher) {
    this.#watchers.set(window, watcher)
    this.client.ChangeWindowAttributes(window, { eventMask: PropertyChange | StructureNotify })
    this.shape.SelectInput(window, 1)
  }

  unwatch(window: number) {
    this.#watchers.delete(window)
  }

  /** The application shows the window: from now on its focus counts. */
  reveal(window: number) {
    this.#unseen.delete(window)
  }

  /** A property's numbers; none when it is not set. */
  async property(window: number, name: AtomName): Promise<number[]> {
    const { data } = await ask<{ data: Buffer }>(done =>
      this.client.GetProperty(0, window, this.atoms[name], 0, 0, 1024, done),
    )
    return Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4))
  }

  async screens(): Promise<Rectangle[]> {
    const xinerama = await ask<{ QueryScreens(done: Callback<Rectangle[]>): void }>(done =>
      this.client.require('xinerama', done),
    )
    return ask(done => xinerama.QueryScreens(done))
  }

  cursor() {
    return ask<{ rootX: number; rootY: number }>(done => this.client.QueryPointer(this.root, done))
  }

  async pixels({ x, y, width, height }: Rectangle) {
    const { data } = await ask<{ data: Buffer }>(done =>
      this.client.GetImage(Z_PIXMAP, this.root, x, y, width, height, ALL_PLANES, done),
    )
    return data
  }

  /** Asks the window manager, as its conventions want it. */
  tell(window: number, message: AtomName, ...data: number[]) {
    this.client.SendClientMessage(this.root, window, this.atoms[message], 32, data)
  }

  /** Takes a window off the screen in a way that the window manager notices. */
  withdraw(window: number) {
    this.client.UnmapWindow(window)
    const event = { name: 'UnmapNotify', seq: 0, event: this.root, wid: window }
    this.client.SendEvent(this.root, 0, SubstructureNotify | SubstructureRedirect, {
      ...event,
      fromConfigure: false,
    })
  }

  #receive(event: XEvent) {
    this.#watchers.get(event.wid ?? event.window)?.onEvent(event)
    if (event.wid === this.root && event.name === 'PropertyNotify') {
      if (event.atom === this.atoms._NET_ACTIVE_WINDOW) void this.#followFocus()
      if (event.atom === this.atoms._NET_WORKAREA) this.onWorkArea()
    }
    if (event.name === 'CreateNotify' && !event.overrideRedirect) void this.#catch(event)
    if (event.name === 'MapNotify' && this.#caught.has(event.wid)) {
      this.client.ConfigureWindow(event.wid, { x: OFF_SCREEN })
      if (!this.#takenBack.has(event.wid)) this.#handOver(event.wid, event.wid)
    }
    if (event.name === 'ReparentNotify') this.#takeBack(event)
    if (event.name === 'KeyPress') this.keyboard.receive(event)
    if (event.name === 'DestroyNotify') {
      this.#unseen.delete(event.wid)
      this.#handOver(event.wid, undefined)
    }
  }

  /** The window can be shown again once the manager has forgotten it. */
  async #awaitRelease(window: number) {
    for (let attempt = 0; attempt < 100 && this.#caught.has(window); attempt++) {
      const state = await this.property(window, 'WM_STATE').catch(() => [])
      if (state.length === 0) break
      await new Promise(resolve => setTimeout(resolve, 10))
    }
    this.#takenBack.delete(window)
    this.#handOver(window, window)
  }

  #handOver(caught: number, window: number | undefined) {
    this.#caught.get(caught)?.(window)
    this.#caught.delete(caught)
  }

  /** The window that loses the focus hears of it before the one that gains it. */
  async #followFocus() {
    const [active = 0] = await this.property(this.root, '_NET_ACTIVE_WINDOW')
    const before = this.#active
    if (active === before || this.#unseen.has(active)) return
    this.#active = active
    this.#watchers.get(before)?.onFocus(false)
    this.#watchers.get(active)?.onFocus(true)
  }

  /** Takes a new window before the window manager does, so that it doesn't flash up unprepared. */
  async #catch({ wid, width, height }: XEvent) {
    // Windows of this size serve the browser's own purposes and are never shown.
    if (this.#expected.length === 0 || (width === 10 && height === 10)) return
    // Only the first window has to be asked for: a moment later the manager would have the next one.
    const client = wid & ~this.client.display.resource_mask
    if (this.#browserClient === undefined && (await this.#isBrowser(wid))) {
      this.#browserClient = client
    }
    const taker = client === this.#browserClient && this.#expected.shift()
    if (!taker) return
    this.#caught.set(wid, taker)
    this.#unseen.add(wid)
    this.client.ChangeWindowAttributes(wid, { overrideRedirect: true })
    this.shape.Rectangles(this.shape.Op.Set, this.shape.Kind.Bounding, wid, 0, 0, [])
    // A busy manager that was asked to show the window before refuses now, and nobody else would.
    setTimeout(() => this.#caught.has(wid) && this.client.MapWindow(wid), UNSHOWN).unref()
  }

  async #isBrowser(window: number) {
    const { LocalClientPID } = this.#resources.ClientIdMask
    const [owner] = await ask<{ value: number[] }[]>(done =>
      this.#resources.QueryClientIds([{ client: window, mask: LocalClientPID }], done),
    )
    return owner?.value[0] === this.#browser
  }

  /** The window manager was faster: it lets go of a window that leaves its frame. */
  #takeBack({ wid, parent }: XEvent) {
    if (!this.#caught.has(wid)) return
    if (parent === this.root) {
      this.client.MapWindow(wid)
      void this.#awaitRelease(wid)
    } else {
      this.#takenBack.add(wid)
      this.client.ReparentWindow(wid, this.root, OFF_SCREEN, 0)
    }
  }
}
