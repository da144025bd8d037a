/** What several of the small windows do alike. */
import {
  type BrowserWindow,
  type BrowserWindowConstructorOptions,
  type Rectangle,
  screen,
} from 'electron'
import { clamp, contains } from './geometry'
import { isMac } from './system'

const REST = 500
const CURSOR_INTERVAL = 100

/** For a window that has to lie over other applications also where one of them fills the screen. */
export const panel: BrowserWindowConstructorOptions = isMac
  ? { type: 'panel', acceptFirstMouse: true }
  : {}

/** Only a panel may skip the change of the process, which takes the application out of the Dock. */
export function showOverFullScreen(window: BrowserWindow) {
  if (!isMac) return
  const options = { visibleOnFullScreen: true, skipTransformProcessType: true }
  window.setVisibleOnAllWorkspaces(true, options)
}

/**
 * The nearest place where the whole window lies on a display, smaller if it has no room there. The
 * transparent margin around what the page draws may lie outside.
 */
export function withinReach(bounds: Rectangle, margin = 0): Rectangle {
  const { x, y, width, height } = screen.getDisplayMatching(bounds).workArea
  const size = {
    width: Math.min(bounds.width, width + 2 * margin),
    height: Math.min(bounds.height, height + 2 * margin),
  }
  return {
    x: clamp(bounds.x, x - margin, x + width + margin - size.width),
    y: clamp(bounds.y, y - margin, y + height + margin - size.height),
    ...size,
  }
}

/** Whether any of the displays shows a part of it. */
export const isOnDisplay = ({ x, y, width, height }: Rectangle) =>
  screen
    .getAllDisplays()
    .some(
      ({ bounds: area }) =>
        x < area.x + area.width &&
        x + width > area.x &&
        y < area.y + area.height &&
        y + height > area.y,
    )

/** Tells the window's bounds each time that it has been moved or resized and rests again. */
export function onRest(window: BrowserWindow, tell: (bounds: Rectangle) => void, delay = REST) {
  let timer: NodeJS.Timeout | undefined
  const wait = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      if (!window.isDestroyed()) tell(window.getBounds())
    }, delay)
  }
  window.on('move', wait)
  window.on('resize', wait)
  window.once('closed', () => clearTimeout(timer))
}

/**
 * Tells at short intervals whether the cursor is over the window, which the page of a transparent
 * window doesn't hear reliably.
 */
export function watchCursor(window: BrowserWindow, tell: (isInside: boolean) => void) {
  const timer = setInterval(() => tell(isCursorInside(window)), CURSOR_INTERVAL)
  window.once('closed', () => clearInterval(timer))
}

function isCursorInside(window: BrowserWindow) {
  if (window.isDestroyed() || !window.isVisible() || window.isMinimized()) return false
  return contains(window.getBounds(), screen.getCursorScreenPoint())
}
