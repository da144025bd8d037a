/** The floating window that shows the captions over whatever the user is doing. */
import { BrowserWindow, screen } from 'electron'
import { isAppQuitPending } from '../close-protocol'
import { JsonFile } from '../json-file'
import { loadPage, pagePreferences } from '../pages'
import { setSubtitleWindow, subtitleState } from '../subtitle-relay'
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

export function registerSubtitleWindow() {
  setSubtitleWindow({
    current: () => (current?.isDestroyed() ? undefined : current),
    open: openFloatingSubtitleWindow,
    close: () => current?.close(),
    minimize: () => current?.minimize(),
    tellMouseInside,
  })
}

/** A recording goes on without the main window's page only where the captions still show it. */
export function stopWithUnseenPage(main: BrowserWindow) {
  main.webContents.on('render-process-gone', () => {
    if (!current) void getRecorderService().stopRecording()
  })
}

function openFloatingSubtitleWindow() {
  if (!current || current.isDestroyed()) return create()
  current.show()
  current.focus()
  sendTo(current, 'si.onInitPayload', subtitleState())
}

function create() {
  const size = file.readSync()
  const { workArea } = screen.getPrimaryDisplay()
  const bounds = {
    ...size,
    x: Math.round(workArea.x + (workArea.width - size.width) / 2),
    y: Math.round(workArea.y + workArea.height - size.height - DISTANCE_FROM_BOTTOM),
  }
  const window = new BrowserWindow({
    ...withinReach(bounds),
    ...panel,
    minWidth: MIN_FLOATING_SIZE.width,
    minHeight: MIN_FLOATING_SIZE.height,
    show: false,
    frame: false,
    transparent: true,
    resizable: true,
    movable: true,
    skipTaskbar: false,
    alwaysOnTop: true,
    hasShadow: false,
    // macOS would stretch it over a main window that has the whole screen.
    fullscreenable: !isMac,
    webPreferences: { ...pagePreferences, backgroundThrottling: false },
  })
  current = window
  window.setAlwaysOnTop(true, 'screen-saver')
  showOverFullScreen(window)
  window.once('ready-to-show', () => {
    window.show()
    sendTo(window, 'si.onInitPayload', subtitleState())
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

function tellMouseInside() {
  sendTo(current, 'si.onMouseInsideChange', isMouseInside)
}

/** Without its captions nobody would see that a recording goes on. */
function endWithWindow(window: BrowserWindow) {
  let hasEnded = false
  const end = () => {
    if (hasEnded) return
    hasEnded = true
    // From here on a start opens a window of its own.
    if (current === window) current = undefined
    getRecorderService()
      .stopRecording()
      .catch(error => console.error('[main] stopRecording on floating closed failed:', error))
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
