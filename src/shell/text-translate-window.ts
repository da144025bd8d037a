/** The small window for translating a text without the main window. It is made once and then only hidden. */
import {
  BrowserWindow,
  type BrowserWindowConstructorOptions,
  type Point,
  type Rectangle,
  screen,
} from 'electron'
import { serve } from './bridge/serve'
import { isAppQuitAllowed } from './close-protocol'
import { clamp, toPoint } from './geometry'
import { JsonFile } from './json-file'
import { askMainPage, heardByMainPage } from './main-page'
import { loadPage, pagePreferences } from './pages'
import { isMac, isWindows } from './system'
import { relayTranslation } from './text-translate-relay'
import { onRest, panel, showOverFullScreen, withinReach } from './window-habits'
import { bringForward, mainWindow, minimize } from './windows'

/** Room for the shadow that the page draws around itself; macOS draws its own. */
const SHADOW_BUFFER = isMac ? 0 : 40
const WINDOW_WIDTH_WITH_SHADOW = 480 + SHADOW_BUFFER
const WINDOW_HEIGHT_MIN = 144
const WINDOW_HEIGHT_MAX = 320
const POSITION_RIGHT = 20
const POSITION_TOP = 36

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

/** The popup window, unless it has not been needed yet. */
const popup = () => (translateWin?.isDestroyed() ? undefined : translateWin)

export const isTextTranslateOpen = () => isOpen

const shared = relayTranslation(() => [mainWindow(), popup()])

export function serveTextTranslate() {
  serve('auth', { onShowLoginDialog: heardByMainPage('auth.onShowLoginDialog') })
  serve('textTranslate', {
    show: showTextTranslateWindow,
    hide: hideTextTranslateWindow,
    updateHeight: updateWindowHeight,
    triggerLogin,
    ...shared,
  })
}

/** Whoever goes to the main window has done with the popup. */
export function initTextTranslateWindow(main: BrowserWindow) {
  main.on('focus', () => {
    if (!popup()?.isVisible()) return
    mainWindowWasVisible = false
    hideTextTranslateWindow()
  })
  console.log('[main] Text translate window initialized successfully')
}

/** Opens the popup in place of the main window, or gives it the focus when it is open. */
export function showTextTranslateWindow() {
  const window = popup()
  if (!window) createWindow()
  else if (isOpen) return bringForward(window)
  else {
    window.setBounds(reachable(window.getBounds()))
    window.show()
    window.focus()
  }
  isOpen = true

  const main = mainWindow()
  mainWindowWasVisible = Boolean(main?.isVisible() && !main.isMinimized())
  if (mainWindowWasVisible) minimize(main, () => mainWindowWasVisible)
}

function hideTextTranslateWindow() {
  isOpen = false
  popup()?.hide()
  if (!mainWindowWasVisible) return
  mainWindowWasVisible = false
  bringForward(mainWindow())
}

export function destroyTextTranslateWindow() {
  popup()?.destroy()
  translateWin = undefined
  console.log('[main] Text translate window destroyed')
}

const look: BrowserWindowConstructorOptions = isMac
  ? { ...panel, vibrancy: 'under-window', visualEffectState: 'active', fullscreenable: false }
  : { transparent: isWindows }

function createWindow() {
  const window = new BrowserWindow({
    ...reachable({
      ...(configFile.read().position ?? defaultPosition()),
      width: WINDOW_WIDTH_WITH_SHADOW,
      height: WINDOW_HEIGHT_MIN + SHADOW_BUFFER,
    }),
    frame: false,
    resizable: false,
    alwaysOnTop: true,
    show: false,
    ...look,
    // A translation goes on while the window is hidden.
    webPreferences: { ...pagePreferences, backgroundThrottling: false },
  })
  translateWin = window
  showOverFullScreen(window)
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
    forgetTranslation()
  })
  onRest(window, savePosition)
  void loadPage(window, 'text-translate-window')
}

/** The main window, which shows it too, would wait for the rest of it for ever. */
function forgetTranslation() {
  const text = shared.getTextContent()
  if (text?.isTranslating) {
    shared.updateTextContent({ ...text, targetText: '', isTranslating: false })
  }
}

function updateWindowHeight(height: number) {
  const window = popup()
  if (!window || !Number.isFinite(height)) return
  const content = clamp(Math.round(height), WINDOW_HEIGHT_MIN, WINDOW_HEIGHT_MAX)
  const size = { width: WINDOW_WIDTH_WITH_SHADOW, height: content + SHADOW_BUFFER }
  // Some systems hold a window that can't be resized to its size, whoever asks.
  window.setResizable(true)
  window.setBounds(reachable({ ...window.getBounds(), ...size }), false)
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

function defaultPosition(): Point {
  const { width } = screen.getPrimaryDisplay().workArea
  return { x: width - WINDOW_WIDTH_WITH_SHADOW - POSITION_RIGHT, y: POSITION_TOP }
}

const reachable = (bounds: Rectangle) => withinReach(bounds, SHADOW_BUFFER / 2)

function savePosition({ x, y }: Point) {
  configFile
    .write({ ...configFile.read(), position: { x, y } })
    .catch(error => console.error('Failed to save text translate window config:', error))
}
