import {
  BrowserWindow,
  type BrowserWindowConstructorOptions,
  nativeTheme,
  type Rectangle,
  screen,
} from 'electron'
import { serve } from './bridge/serve'
import { guardMainWindow } from './close-protocol'
import { mainWindowClosing, mainWindowCreated } from './features'
import { refreshByKey } from './menu'
import { loadPage, pagePreferences } from './pages'
import { showMainAfterCapture } from './screenshot'
import { isMac, isWindows } from './system'
import { isTextTranslateOpen } from './text-translate-window'
import { withinReach } from './window-habits'
import { mainWindow, sendTo, setMainWindow } from './windows'

const look: BrowserWindowConstructorOptions = isMac
  ? {
      titleBarStyle: 'hiddenInset',
      trafficLightPosition: { x: 12, y: 12 },
      vibrancy: 'under-window',
      visualEffectState: 'active',
    }
  : { frame: false, transparent: true }

export function createMainWindow() {
  if (isMac) nativeTheme.themeSource = 'light'
  const window = new BrowserWindow({
    width: 1000,
    height: 640,
    minWidth: 1000,
    minHeight: 640,
    show: false,
    ...look,
    // Live tasks are timed by the page, also while the window is minimised or hidden.
    webPreferences: { ...pagePreferences, backgroundThrottling: false },
  })
  setMainWindow(window)
  guardMainWindow(window, () => {
    for (const close of mainWindowClosing) close()
  })
  window.once('ready-to-show', () => {
    if (showMainAfterCapture()) return
    // The popup goes as soon as the main window takes the focus.
    if (isTextTranslateOpen()) window.showInactive()
    else window.show()
  })
  refreshByKey(window)
  if (isWindows) maximizeByTitle(window)
  const tellSize = () => sendTo(window, 'window.onMaximizedChange', fillsScreen(window))
  window.on('maximize', tellSize)
  window.on('unmaximize', tellSize)
  window.on('enter-full-screen', tellSize)
  window.on('leave-full-screen', tellSize)
  for (const prepare of mainWindowCreated) prepare(window)
  void loadPage(window, 'main')
  return window
}

export function serveWindowControls() {
  serve('window', {
    minimize: () => mainWindow()?.minimize(),
    maximize: () => toggleMaximized(mainWindow()),
    close: () => mainWindow()?.close(),
    isMaximized: () => fillsScreen(mainWindow()),
  })
}

/**
 * Where it lay before it filled the screen of Windows. Electron tells the state of a transparent window by its
 * size there, which is a pixel off at many display scales, and then never makes it small again.
 */
let smallBounds: Rectangle | undefined

/** On macOS the system's own buttons fill it by full screen. */
function fillsScreen(window: BrowserWindow | undefined) {
  if (isWindows) return smallBounds !== undefined
  return !!window && (window.isMaximized() || (isMac && window.isFullScreen()))
}

function toggleMaximized(window: BrowserWindow | undefined) {
  if (!window) return
  if (isWindows) {
    const bounds = window.getBounds()
    window.setBounds(
      smallBounds ? withinReach(smallBounds) : screen.getDisplayMatching(bounds).workArea,
    )
    smallBounds = smallBounds ? undefined : bounds
    sendTo(window, 'window.onMaximizedChange', fillsScreen(window))
  } else if (window.isMaximized()) window.unmaximize()
  else window.maximize()
}

/** What the system makes of a double click on a title bar; the lowest four bits are its own. */
const WM_SYSCOMMAND = 0x112
const SC_MAXIMIZE = 0xf030

/** Windows leaves a transparent window as it is, and the page hears nothing of clicks on its drag region. */
function maximizeByTitle(window: BrowserWindow) {
  // Missing where another system simulates Windows.
  window.hookWindowMessage?.(WM_SYSCOMMAND, wParam => {
    if ((wParam.readUInt32LE() & 0xfff0) === SC_MAXIMIZE) toggleMaximized(window)
  })
  // Dragged away at its full size, it could never be made small again.
  window.on('will-move', event => {
    if (fillsScreen(window)) event.preventDefault()
  })
}
