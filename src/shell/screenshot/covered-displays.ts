/**
 * On macOS a window that covers a display hides Dock and menu bar for the whole application, and gives
 * them back as it has found them. Only the first of several has found them as they were.
 */
import { app, type BrowserWindow } from 'electron'
import { mainWindow } from '../windows'

/** In the order in which they came. */
const covering = new Set<BrowserWindow>()

export function coverDisplay(window: BrowserWindow) {
  covering.add(window)
  window.setSimpleFullScreen(true)
}

/** Answers whether the window may close now; the first one only hides, and closes after the last. */
export function uncoverDisplay(window: BrowserWindow) {
  if (!covering.has(window)) return true
  const [first] = covering
  if (window === first && covering.size > 1) {
    window.hide()
    return false
  }
  covering.delete(window)
  if (window === first) giveBack(window)
  else if (covering.size === 1 && !first!.isVisible() && uncoverDisplay(first!)) first!.destroy()
  return true
}

function giveBack(window: BrowserWindow) {
  if (mainWindow()?.isFullScreen()) return
  window.setSimpleFullScreen(false)
  void app.dock?.show()
}
