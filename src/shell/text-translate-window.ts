/** The small window for translating a text without the main window. It is made once and then only hidden. */
import { BrowserWindow, type BrowserWindowConstructorOptions, type Point, screen } from 'electron'
import { serve } from './bridge/serve'
import { isAppQuitAllowed } from './close-protocol'
import { JsonFile } from './json-file'
import { askMainPage, heardByMainPage } from './main-page'
import { loadPage, pagePreferences } from './pages'
import { contains, toPoint } from './point'
import { isMac, isWindows } from './system'
import { relayTranslation } from './text-translate-relay'
import { bringForward, mainWindow, minimize } from './windows'

/** Room for the shadow that the page draws around itself; macOS draws its own. */
const SHADOW_BUFFER = isMac ? 0 : 40
const WINDOW_WIDTH_WITH_SHADOW = 480 + SHADOW_BUFFER
const WINDOW_HEIGHT_MIN = 144
const WINDOW_HEIGHT_MAX = 320
const POSITION_RIGHT = 20
const POSITION_TOP = 36
/** How long the window has to rest before its place is remembered. */
const REST = 500

interface TextTranslateWindowConfig {
  version: number
  position: Point | null
}

const configFile = new JsonFile<TextTranslateWindowConfig>(
  'text-translate-window-config.json',
  ({ version = 1, position, ...unknown }) => ({
    ...unknown,
    version: version as number,
    position: toPoint(position),
  }),
)

let translateWin: BrowserWindow | undefined
/** Shown, or about to be as soon as its page is there. */
let isOpen = false
/** The main window was minimised to make room, and comes back when the popup goes. */
let mainWindowWasVisible = false
let positionTimer: NodeJS.Timeout | undefined

/** The popup window, unless it has not been needed yet. */
const popup = () => (translateWin?.isDestroyed() ? undefined : translateWin)

export function serveTextTranslate() {
  serve('auth', { onShowLoginDialog: heardByMainPage('auth.onShowLoginDialog') })
  serve('textTranslate', {
    show: showTextTranslateWindow,
    hide: hideTextTranslateWindow,
    updateHeight: updateWindowHeight,
    triggerLogin,
    ...relayTranslation(() => [mainWindow(), popup()]),
  })
}

/** Whoever goes to the main window has done with the popup. */
export function initTextTranslateWindow(main: BrowserWindow) {
  main.on('focus', () => {
    if (!popup()?.isVisible()) return
    mainWindowWasVisible = false
    hideTextTranslateWindow()
  })
}

/** Opens the popup in place of the main window, or gives it the focus when it is open. */
export function showTextTranslateWindow() {
  const window = popup()
  if (!window) createWindow()
  else if (isOpen) return bringForward(window)
  else {
    if (!isReachable(window.getBounds())) window.setPosition(...defaultPosition())
    window.show()
    window.focus()
  }
  isOpen = true

  const main = mainWindow()
  mainWindowWasVisible = Boolean(main?.isVisible() && !main.isMinimized())
  if (mainWindowWasVisible) minimize(main, () => mainWindowWasVisible)
}

export function hideTextTranslateWindow() {
  isOpen = false
  popup()?.hide()
  if (!mainWindowWasVisible) return
  mainWindowWasVisible = false
  bringForward(mainWindow())
}

export function destroyTextTranslateWindow() {
  clearTimeout(positionTimer)
  popup()?.destroy()
  translateWin = undefined
}

const look: BrowserWindowConstructorOptions = isMac
  ? { vibrancy: 'under-window', visualEffectState: 'active', fullscreenable: false }
  : { transparent: isWindows }

function createWindow() {
  const [x, y] = storedPosition() ?? defaultPosition()
  const window = new BrowserWindow({
    x,
    y,
    width: WINDOW_WIDTH_WITH_SHADOW,
    height: WINDOW_HEIGHT_MIN + SHADOW_BUFFER,
    frame: false,
    resizable: false,
    alwaysOnTop: true,
    show: false,
    ...look,
    // A translation goes on while the window is hidden.
    webPreferences: { ...pagePreferences, backgroundThrottling: false },
  })
  translateWin = window
  if (isMac) window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true })
  window.once('ready-to-show', () => {
    if (!isOpen) return
    window.show()
    window.focus()
  })
  window.on('close', event => {
    if (isAppQuitAllowed()) return
    event.preventDefault()
    hideTextTranslateWindow()
  })
  window.webContents.on('render-process-gone', () => {
    if (popup() !== window) return
    // Nobody could see it any more; the next order to show it makes a new one.
    hideTextTranslateWindow()
    destroyTextTranslateWindow()
  })
  window.on('move', () => {
    clearTimeout(positionTimer)
    positionTimer = setTimeout(savePosition, REST)
  })
  void loadPage(window, 'text-translate-window')
}

function updateWindowHeight(height: number) {
  const window = popup()
  if (!window || !Number.isFinite(height)) return
  const content = Math.max(WINDOW_HEIGHT_MIN, Math.min(Math.round(height), WINDOW_HEIGHT_MAX))
  const size = { width: WINDOW_WIDTH_WITH_SHADOW, height: content + SHADOW_BUFFER }
  // Some systems hold a window that can't be resized to its size, whoever asks.
  window.setResizable(true)
  window.setBounds({ ...window.getBounds(), ...size }, false)
  window.setResizable(false)
}

/** The popup has no login dialog: the main window shows its own. */
function triggerLogin() {
  bringForward(mainWindow())
  askMainPage('tray.onNavigateTo', '/text-translate')
  askMainPage('auth.onShowLoginDialog')
  hideTextTranslateWindow()
}

// --- the window's place

function defaultPosition(): [x: number, y: number] {
  const { width } = screen.getPrimaryDisplay().workArea
  return [width - WINDOW_WIDTH_WITH_SHADOW - POSITION_RIGHT, POSITION_TOP]
}

function storedPosition(): [x: number, y: number] | undefined {
  const { position } = configFile.readSync()
  return position && isReachable(position) ? [position.x, position.y] : undefined
}

/** The display that the window stood on may be gone: without its upper edge nobody could move it back. */
function isReachable({ x, y }: Point) {
  const edge = { x: x + WINDOW_WIDTH_WITH_SHADOW / 2, y: y + SHADOW_BUFFER }
  return screen.getAllDisplays().some(({ workArea }) => contains(workArea, edge))
}

function savePosition() {
  const window = popup()
  if (!window) return
  const { x, y } = window.getBounds()
  configFile
    .write({ ...configFile.readSync(), position: { x, y } })
    .catch(error => console.error('Failed to save text translate window config:', error))
}
