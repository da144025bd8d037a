import type { Rectangle } from 'electron'
import { screen } from '../screen'
import type { Keys } from './keys'
import { PlainSurface } from './plain'
import type { ReportState, Surface, WindowLook } from './surface'
import { XDisplay } from './x-display'
import { XSurface } from './x-surface'

const CURSOR_INTERVAL = 50

let display: XDisplay | undefined
let connecting: Promise<void> | undefined

/** Gets to know the screens and the window manager, where there is one that can be asked. */
export function connectDesktop() {
  connecting ??= connect()
  return connecting
}

async function connect() {
  if (process.platform !== 'linux' || !process.env.DISPLAY) return
  const found = await XDisplay.connect()
  if (!(await isManaged(found))) {
    console.error('No window manager on this display: windows keep the look of the browser.')
    return
  }
  display = found
  found.onWorkArea = () => void describeScreens(found)
  await Promise.all([describeScreens(found), followCursor(found)])
}

/** A window manager that starts together with the display may need a moment. */
async function isManaged(display: XDisplay) {
  for (let attempt = 0; attempt < 10; attempt++) {
    const [manager] = await display.property(display.root, '_NET_SUPPORTING_WM_CHECK')
    if (manager) return true
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  return false
}

/** The number of the window that the browser makes next; none where nobody could use it. */
export async function nextWindow(browser: number) {
  return display?.nextWindow(browser)
}

export function createSurface(bounds: Rectangle, look: WindowLook, report: ReportState): Surface {
  return display ? new XSurface(display, bounds, look, report) : new PlainSurface(bounds, report)
}

/** Listens to a key combination everywhere; gives back what ends that. */
export function grabKeys(keys: Keys, press: () => void) {
  return display?.keyboard.grab(keys, press) ?? (() => {})
}

/** What this part of the screen shows, four bytes for each pixel; nothing without an X server. */
export async function readPixels(area: Rectangle) {
  return display?.pixels(area)
}

async function describeScreens(display: XDisplay) {
  const [screens, [x = 0, y = 0, width = 0, height = 0]] = await Promise.all([
    display.screens(),
    display.property(display.root, '_NET_WORKAREA'),
  ])
  screen.describe(
    screens.map(bounds => {
      const left = Math.max(bounds.x, x)
      const top = Math.max(bounds.y, y)
      const right = Math.min(bounds.x + bounds.width, x + width)
      const bottom = Math.min(bounds.y + bounds.height, y + height)
      const isInside = right > left && bottom > top
      const workArea = { x: left, y: top, width: right - left, height: bottom - top }
      return { bounds, workArea: isInside ? workArea : bounds }
    }),
  )
}

/** Electron answers at once where the cursor is, and X only when asked: so it is asked all the time. */
async function followCursor(display: XDisplay) {
  const { rootX: x, rootY: y } = await display.cursor()
  screen.moveCursor({ x, y })
  setTimeout(() => void followCursor(display), CURSOR_INTERVAL).unref()
}
