/**
 * One screenshot translation at a time: the main window makes room, every display is captured and
 * covered with an overlay, and the overlay that the user touches first stays until the end.
 */
import { type Display, screen, type WebContents } from 'electron'
import type {
  CaptureOptions,
  OverlayInitPayload,
  ScreenshotConfig,
  ScreenshotStartResult,
} from '../bridge/contract'
import { isAppQuitAllowed } from '../close-protocol'
import { isMac } from '../system'
import { wait } from '../waiting'
import { bringForward, mainWindow, sendTo } from '../windows'
import { readScreenshotConfig } from './config'
import { type CapturedDisplay, captureAllDisplays } from './display-capture'
import { type OverlayWindow, openOverlayWindow } from './overlay-window'
import { getPinManager } from './pin-manager'
import { checkScreenPermission } from './screen-permission'
import { checkAccessibilityPermission, detectWindows } from './window-detector'

/** The system takes a moment to take the main window off the screen. */
const HIDE_PAUSE = 100
/** How long overlays that were opened ahead wait for the start that should follow. */
const START_LIMIT = 10_000

interface Overlay extends OverlayWindow {
  /** Missing until the display has been captured. */
  payload?: OverlayInitPayload
  /** The page was ready before that. */
  isWaiting?: boolean
}

/** By the number of the display. */
const overlays = new Map<number, Overlay>()
/** The start that is under way; `closeOverlay` makes it void. */
let starting: object | undefined
/** The main window was in front before the capture, and comes back when it ends. */
let mainForegroundBeforeCapture = false
let startLimit: NodeJS.Timeout | undefined

export const overlayWindows = () =>
  [...overlays.values()].map(({ window }) => window).filter(window => !window.isDestroyed())

/** Overlays without a picture only wait for a start. */
const hasAliveOverlay = () =>
  [...overlays.values()].some(({ window, payload }) => payload && !window.isDestroyed())

export async function hideMainForCapture(options?: CaptureOptions) {
  const main = mainWindow()
  if (!main) return { ok: false }
  const isInFront = main.isFocused() || options?.restoreMainAfterCapture === true
  // A second request finds the window hidden, and must not forget that it was in front.
  if (main.isVisible() && isInFront) mainForegroundBeforeCapture = true
  if (!hasAliveOverlay() && !starting) {
    openOverlays()
    clearTimeout(startLimit)
    startLimit = setTimeout(closeOverlay, START_LIMIT)
  }
  if (isMac && main.isFullScreen()) return { ok: true }
  if (isMac) main.hide()
  else if (main.isVisible()) main.minimize()
  await wait(HIDE_PAUSE)
  return { ok: true }
}

/** A main window that is drawn for the first time during a capture would be in its picture. */
export function showMainAfterCapture() {
  if (!starting && overlays.size === 0) return false
  mainForegroundBeforeCapture = true
  return true
}

export async function startScreenshot(): Promise<ScreenshotStartResult> {
  if (hasAliveOverlay() || starting) return { ok: false, reason: 'already-active' }
  const start = {}
  starting = start
  clearTimeout(startLimit)
  try {
    if (!(await checkScreenPermission())) {
      closeOverlay()
      return { ok: false, reason: 'permission-denied' }
    }
    openOverlays()
    const hasAccessibility = checkAccessibilityPermission()
    const [captures, config] = await Promise.all([captureAllDisplays(), readScreenshotConfig()])
    // Somebody has ended the session before it could be seen.
    if (starting !== start) return { ok: true }
    for (const captured of captures) reveal(captured, config, hasAccessibility)
    return { ok: true }
  } catch (error) {
    if (starting === start) closeOverlay()
    throw error
  } finally {
    if (starting === start) starting = undefined
  }
}

/** Ahead of the pictures, since the pages take longer to load than the displays to be captured. */
function openOverlays() {
  for (const display of screen.getAllDisplays()) {
    if (!overlays.has(display.id)) createOverlayForDisplay(display)
  }
}

function createOverlayForDisplay(display: Display) {
  const overlay = openOverlayWindow(display)
  overlays.set(display.id, overlay)
  overlay.window.on('closed', () => {
    if (overlays.get(display.id) !== overlay) return
    overlays.delete(display.id)
    if (overlays.size === 0) closeOverlay()
  })
}

function reveal(
  { dataUrl, width, height, display }: CapturedDisplay,
  config: ScreenshotConfig,
  hasAccessibility: boolean,
) {
  const overlay = overlays.get(display.id)
  // The display may have been unplugged meanwhile.
  if (!overlay || overlay.window.isDestroyed()) return
  overlay.payload = {
    imageDataUrl: dataUrl,
    imageWidth: width,
    imageHeight: height,
    displayBounds: display.bounds,
    scaleFactor: display.scaleFactor,
    config,
    pinCount: getPinManager().getCount(),
    windowList: detectWindows(display.bounds, config),
    hasAccessibility,
  }
  if (overlay.isWaiting) sendTo(overlay.window, 'screenshot.onStarted', overlay.payload)
  overlay.reveal()
}

/** Only the display's own page gets its picture, as often as it asks. */
export function sendInitPayload(displayId: number, sender: WebContents) {
  const overlay = overlays.get(displayId)
  if (!overlay || overlay.window.isDestroyed() || overlay.window.webContents !== sender) return
  if (overlay.payload) sendTo(overlay.window, 'screenshot.onStarted', overlay.payload)
  else overlay.isWaiting = true
}

export function showOverlay(displayId: number) {
  overlays.get(displayId)?.show()
}

/** The user works on this display: the others are free again. */
export function claimSelection(displayId: number) {
  // The overlay may have lost a race against another one's claim.
  if (!overlays.has(displayId)) return
  for (const [id, overlay] of overlays) if (id !== displayId) close(id, overlay)
}

/** Ends the session and gives the user's desktop back as it was. */
export function closeOverlay() {
  starting = undefined
  clearTimeout(startLimit)
  for (const [id, overlay] of overlays) close(id, overlay)
  const isWanted = mainForegroundBeforeCapture && !isAppQuitAllowed()
  mainForegroundBeforeCapture = false
  if (isWanted) bringForward(mainWindow())
}

/** Forgotten at once, since a window closes later than it is asked to. */
function close(id: number, { window }: Overlay) {
  overlays.delete(id)
  if (!window.isDestroyed()) window.close()
}
