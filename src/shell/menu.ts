import { type BrowserWindow, Menu } from 'electron'
import { isRecordingShortcut } from './quick-access'
import { isMac } from './system'

/**
 * Takes the place of Electron's own menu, which would open the developer tools to everyone. macOS needs
 * one for copying and pasting, to close a window, and to hide and quit the application.
 */
export function setMenu() {
  const roles = ['appMenu', 'fileMenu', 'editMenu', 'windowMenu'] as const
  Menu.setApplicationMenu(isMac ? Menu.buildFromTemplate(roles.map(role => ({ role }))) : null)
}

/** Ctrl+R, or Command+R, refreshes the client, also when its page doesn't answer any more. */
export function refreshByKey({ webContents }: BrowserWindow) {
  webContents.on('before-input-event', (event, { type, key, code, control, meta, shift, alt }) => {
    // A keyboard without Latin letters has the key in its usual place.
    const letter = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code
    if (type !== 'keyDown' || letter !== 'KeyR' || shift || alt) return
    if (isRecordingShortcut()) return
    if (isMac ? !meta || control : !control || meta) return
    event.preventDefault()
    webContents.reload()
  })
}
