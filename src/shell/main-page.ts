import { listenersOf } from './bridge/listeners-of'
import { reviveMainPage } from './close-protocol'
import { mainWindow, type PayloadArgument, sendTo } from './windows'

/** What the main window's page is asked to do, each time once. */
type Request =
  'auth.onShowLoginDialog' | 'screenshot.onRequestStart' | 'shortcut.onOpenSi' | 'tray.onNavigateTo'

const waiting = new Map<Request, () => void>()

/** A page that is still starting is asked as soon as it listens; of each kind the last request counts. */
export function askMainPage<Name extends Request>(name: Name, ...payload: PayloadArgument<Name>) {
  const page = mainWindow()?.webContents
  if (!page) return
  const ask = () => sendTo(mainWindow(), name, ...payload)
  if (listenersOf(name).has(page)) return ask()
  waiting.set(name, ask)
  reviveMainPage()
}

/** The handler of the request's feed. */
export const heardByMainPage = (name: Request) => (isListening: boolean) => {
  if (!isListening) return
  waiting.get(name)?.()
  waiting.delete(name)
}
