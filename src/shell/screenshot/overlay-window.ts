/** The window that covers one display with its frozen picture while a region is chosen. */
import { once } from 'node:events'
import { type BrowserWindow, type Display, screen } from 'electron'
import { openBareWindow } from '../bare-window'
import { loadPage, pagePreferences } from '../pages'
import { isMac } from '../system'
import { panel, showOverFullScreen } from '../window-habits'
import { mainWindow } from '../windows'
import { coverDisplay, uncoverDisplay } from './covered-displays'

/** How long the page may take to draw the picture before the window shows without it. */
const SHOW_LIMIT = 800

export interface OverlayWindow {
  window: BrowserWindow
  /** The picture is on its way to the page. */
  reveal(): void
  /** Does nothing the second time. */
  show(): void
}

export function openOverlayWindow(display: Display): OverlayWindow {
  const window = openBareWindow({
    ...display.bounds,
    ...panel,
    // Windows passes clicks on what is wholly transparent to the window below.
    backgroundColor: '#01000000',
    movable: false,
    fullscreenable: false,
    thickFrame: false,
    // It would be in the picture.
    show: false,
    // The page draws before the window shows.
    webPreferences: { ...pagePreferences, backgroundThrottling: false },
  })

  const isOverFullScreen = mainWindow()?.isFullScreen() ?? false
  let isShown = false
  function show() {
    // One that has hidden until the others are closed must not come back.
    if (window.isDestroyed() || isShown) return
    isShown = true
    if (isMac) {
      coverDisplay(window)
      if (!isOverFullScreen) showOverFullScreen(window)
    }
    window.show()
    window.focus()
  }
  const drawn = once(window, 'ready-to-show')
  async function reveal() {
    // On macOS a window that is still empty would be seen; elsewhere it takes the mouse already.
    if (!isMac) return show()
    await drawn
    setTimeout(show, SHOW_LIMIT)
  }

  const closeWithDisplay = (_: unknown, removed: Display) => {
    if (removed.id === display.id && !window.isDestroyed()) window.close()
  }
  screen.on('display-removed', closeWithDisplay)
  window.on('close', event => {
    if (!uncoverDisplay(window)) event.preventDefault()
  })
  window.on('closed', () => screen.off('display-removed', closeWithDisplay))
  // Nothing could be reached any more below a dead window that covers everything.
  window.webContents.on('render-process-gone', () => {
    if (uncoverDisplay(window)) window.destroy()
  })
  void loadPage(window, 'screenshot-overlay', { displayId: String(display.id) })
  return { window, reveal, show }
}
