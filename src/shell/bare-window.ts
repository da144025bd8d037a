import { BrowserWindow, type BrowserWindowConstructorOptions } from 'electron'
import { pagePreferences } from './pages'

/** A window above all others that shows only what its page draws. */
export function openBareWindow(options: BrowserWindowConstructorOptions) {
  const window = new BrowserWindow({
    frame: false,
    transparent: true,
    alwaysOnTop: true,
    resizable: false,
    skipTaskbar: true,
    hasShadow: false,
    // Otherwise the first click on it would only bring it forward on macOS.
    acceptFirstMouse: true,
    webPreferences: pagePreferences,
    ...options,
  })
  window.setAlwaysOnTop(true, 'screen-saver')
  // On a display of another scale than the first, Windows opens it in a wrong size.
  window.setBounds(options)
  return window
}
