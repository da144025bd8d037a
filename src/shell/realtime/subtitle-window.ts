/** The floating window that shows the captions over whatever the user is doing. */
import { type BrowserWindow, screen } from 'electron'
import { openBareWindow } from '../bare-window'
import type { SiState } from '../bridge/contract'
import { isAppQuitPending } from '../close-protocol'
import { JsonFile } from '../json-file'
import { loadPage, pagePreferences } from '../pages'
import { isMac } from '../system'
import { onRest, panel, showOverFullScreen, watchCursor, withinReach } from '../window-habits'
import { bringForward, mainWindow, sendTo } from '../windows'
import { getRecorderService } from './recorder-service'

const DEFAULT_FLOATING_SIZE = { width: 720, height: 140 }
const MIN_FLOATING_SIZE = { width: 360, height: 80 }
const DISTANCE_FROM_BOTTOM = 60

const sizeOf = (stored: unknown, usual: number, least: number) =>
  Math.max(typeof stored === 'number' && stored ? stored : usual, least)

const file = new JsonFile('floating-subtitle-config.json', ({ width, height }) => ({
  width: sizeOf(width, DEFAULT_FLOATING_SIZE.width, MIN_FLOATING_SIZE.width),
  height: sizeOf(height, DEFAULT_FLOATING_SIZE.height, MIN_FLOATING_SIZE.height),
}))

let current: BrowserWindow | undefined
/** What the page last heard. */
let isMouseInside = false

export const subtitleWindow = () => (current?.isDestroyed() ? undefined : current)

/** A recording goes on without the main window's page only where the captions still show it. */
export function stopWithUnseenPage(main: BrowserWindow) {
  main.webContents.on('render-process-gone', () => {
    if (!current) void getRecorderService().stopRecording()
  })
}

/** `state` is what the page begins with. */
export function openFloatingSubtitleWindow(state: SiState) {
  const window = subtitleWindow()
  if (!window) return create(state)
  window.show()
  window.focus()
  sendTo(window, 'si.onInitPayload', state)
}

/** For a recording that has ended: the window doesn't end the next one. */
export function closeFloatingSubtitleWindow() {
  const window = subtitleWindow()
  current = undefined
  window?.close()
}

function create(state: SiState) {
  const size = file.read()
  const { workArea } = screen.getPrimaryDisplay()
  const bounds = {
    ...size,
    x: Math.round(workArea.x + (workArea.width - size.width) / 2),
    y: Math.round(workArea.y + workArea.height - size.height - DISTANCE_FROM_BOTTOM),
  }
  const window = openBareWindow({
    ...withinReach(bounds),
    ...panel,
    minWidth: MIN_FLOATING_SIZE.width,
    minHeight: MIN_FLOATING_SIZE.height,
    show: false,
    resizable: true,
    maximizable: false,
    skipTaskbar: false,
    // macOS would stretch it over a main window that has the whole screen.
    fullscreenable: !isMac,
    webPreferences: { ...pagePreferences, backgroundThrottling: false },
  })
  current = window
  showOverFullScreen(window)
  // Whoever starts from another program goes on typing there.
  const isInUse = mainWindow()?.isFocused()
  window.once('ready-to-show', () => {
    if (isInUse) window.show()
    else window.showInactive()
    sendTo(window, 'si.onInitPayload', state)
  })
  onRest(window, ({ width, height }) => {
    file
      .write({ width, height })
      .catch(error => console.error('Failed to save floating subtitle config:', error))
  })
  isMouseInside = false
  watchCursor(window, isInside => {
    if (current !== window || isInside === isMouseInside) return
    isMouseInside = isInside
    tellMouseInside()
  })
  endWithWindow(window)
  void loadPage(window, 'floating-subtitle')
}

/** Tells the page how things stand; also when it has just begun to listen. */
export function tellMouseInside() {
  sendTo(current, 'si.onMouseInsideChange', isMouseInside)
}

/** Without its captions nobody would see that a recording goes on. */
function endWithWindow(window: BrowserWindow) {
  const end = () => {
    if (current !== window) return
    // From here on a start opens a window of its own.
    current = undefined
    void getRecorderService().stopRecording()
  }
  window.on('close', event => {
    const isRecording = getRecorderService().getStatus() !== 'idle'
    if (isAppQuitPending() && isRecording) event.preventDefault()
    else end()
  })
  window.on('closed', end)
  window.webContents.on('render-process-gone', () => {
    window.destroy()
    bringForward(mainWindow())
  })
}
