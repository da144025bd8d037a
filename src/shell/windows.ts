/** The application's windows as the rest of the shell talks to them. */
import { app, BrowserWindow, type WebContents } from 'electron'
import type { contract } from './bridge/contract'
import type { EventsOf } from './bridge/operations'
import { isMac, isWindows } from './system'

type BridgeEvent = EventsOf<typeof contract>
type EventName = BridgeEvent[0]
type Payload<Name extends EventName> = Extract<BridgeEvent, [Name, unknown]>[1]
export type PayloadArgument<Name extends EventName> =
  undefined extends Payload<Name> ? [payload?: Payload<Name>] : [payload: Payload<Name>]

let main: BrowserWindow | undefined

/** The current main window, unless it is gone. */
export function mainWindow() {
  return main?.isDestroyed() ? undefined : main
}

export function setMainWindow(window: BrowserWindow | undefined) {
  main = window
}

/** Tells one window; a window that is gone is skipped. */
export function sendTo<Name extends EventName>(
  window: BrowserWindow | null | undefined,
  name: Name,
  ...payload: PayloadArgument<Name>
) {
  if (!window || window.isDestroyed() || window.webContents.isDestroyed()) return
  window.webContents.send(name, ...payload)
}

/**
 * Tells every window, or only those named, but not the page that `except` names. The newest ones hear
 * it first: they lie over the others, such as the captions over whatever the user is doing.
 */
export function broadcast<Name extends EventName>(
  name: Name,
  payload: Payload<Name>,
  except?: WebContents,
  windows: (BrowserWindow | undefined)[] = BrowserWindow.getAllWindows().toReversed(),
) {
  for (const window of windows) {
    if (!window || window.isDestroyed() || window.webContents === except) continue
    sendTo(window, name, ...([payload] as PayloadArgument<Name>))
  }
}

export function bringForward(window: BrowserWindow | undefined) {
  if (!window || window.isDestroyed()) return
  if (window.isMinimized()) window.restore()
  if (!window.isVisible()) window.show()
  // On macOS a window stays behind those of the application that is active.
  if (isMac) app.focus({ steal: true })
  window.focus()
  if (!isWindows || window !== mainWindow()) return
  // Only the program in use can pass on the focus there, but any window can be laid in front.
  window.setAlwaysOnTop(true)
  window.setAlwaysOnTop(false)
}

/** macOS does not minimise a window that is in full screen: it leaves that first, unless it has become unwanted. */
export function minimize(window: BrowserWindow | undefined, isWanted = () => true) {
  if (!window || window.isDestroyed()) return
  if (!isMac || !window.isFullScreen()) return window.minimize()
  window.once('leave-full-screen', () => {
    if (isWanted() && !window.isDestroyed()) window.minimize()
  })
  window.setFullScreen(false)
}
