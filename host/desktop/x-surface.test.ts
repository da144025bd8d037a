/*
 * Checks how a surface weighs what the window manager says against what the application asked for,
 * without an X server. The display is a fake: tests put properties into `held`, send news through
 * `manager`, and read the sum of all reports from `state`. Each test starts with a window that is
 * shown, attached and focused, and time moves only when a test advances it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WindowLook, WindowState } from './surface'
import type { WindowWatcher, XDisplay } from './x-display'
import { XSurface } from './x-surface'

const HIDDEN = 1
const STATE = 2
const ICON_STATE = 3
/**
 * A value within the WM_STATE property, whereas the constants above are made-up atoms that only
 * have to differ from each other.
 */
const ICONIC = 3
const bounds = { x: 10, y: 20, width: 300, height: 200 }
const look = { transparent: false, minimumSize: [0, 0], opacity: 1 } as unknown as WindowLook

/** What the window manager says of the window. */
let held: Record<string, number[]>
let manager: WindowWatcher
let state: Partial<WindowState>
let surface: XSurface

beforeEach(async () => {
  vi.useFakeTimers()
  held = {}
  state = {}
  // Any other request does nothing and never calls back, so code that waits for its answer would
  // hang.
  const client = new Proxy(
    {
      GetGeometry: (_: number, done: (error: null, found: object) => void) => done(null, bounds),
      TranslateCoordinates: (...args: unknown[]) =>
        (args.at(-1) as (error: null, found: object) => void)(null, { destX: 10, destY: 20 }),
    },
    { get: (known, name) => Reflect.get(known, name) ?? (() => {}) },
  )
  const display = {
    client,
    atoms: { _NET_WM_STATE: STATE, _NET_WM_STATE_HIDDEN: HIDDEN, WM_STATE: ICON_STATE },
    shape: { Kind: {}, Op: {}, Mask() {}, Rectangles() {} },
    watch: (_: number, watcher: WindowWatcher) => {
      manager = watcher
    },
    property: async (_: number, name: string) => held[name] ?? [],
    reveal() {},
    tell() {},
    withdraw() {},
  }
  surface = new XSurface(display as unknown as XDisplay, bounds, look, change =>
    Object.assign(state, change),
  )
  // Comes before `attach` on purpose: the surface has to remember it until the window exists.
  surface.show(true)
  await surface.attach({ window: Promise.resolve(7), session: {} } as never)
  manager.onFocus(true)
  // Without this, a later `false` could merely mean that the focus had never arrived.
  expect(state.focused).toBe(true)
})
afterEach(() => {
  vi.useRealTimers()
})

const tellIcon = (state: number) => {
  held.WM_STATE = [state, 0]
  manager.onEvent({ name: 'PropertyNotify', atom: ICON_STATE } as never)
}

it('gives a window no focus by late news once it is minimised or hidden', () => {
  surface.minimize()
  manager.onFocus(true)
  expect(state.focused).toBe(false)
  surface.restore()
  surface.hide()
  manager.onFocus(true)
  expect(state.focused).toBe(false)
})

it('keeps a window minimised that a busy window manager has yet to take away', async () => {
  surface.minimize()
  await vi.advanceTimersByTimeAsync(2000)
  // News that says nothing of WM_STATE, which is still unset here, must not pass for the window's
  // return.
  manager.onEvent({ name: 'ConfigureNotify' } as never)
  await vi.advanceTimersByTimeAsync(2000)
  expect(state.minimized).toBe(true)

  tellIcon(ICONIC)
  await vi.advanceTimersByTimeAsync(2000)
  expect(state.minimized).toBe(true)
  // 1 stands for a normal window. No second `onFocus` follows, so the surface has to report the
  // focus again by itself.
  tellIcon(1)
  await vi.advanceTimersByTimeAsync(2000)
  expect(state).toMatchObject({ minimized: false, focused: true })
})
