import type { BrowserWindow } from 'electron'
import { mainWindow, type PayloadArgument, sendTo } from './windows'

/** What the main window's page is asked to do, each time once. */
type Request =
  'auth.onShowLoginDialog' | 'screenshot.onRequestStart' | 'shortcut.onOpenSi' | 'tray.onNavigateTo'

const heard = new Set<Request>()
const waiting = new Map<Request, () => void>()

/** A page that is still starting is asked as soon as it listens; of each kind the last request counts. */
export function askMainPage<Name extends Request>(name: Name, ...payload: PayloadArgument<Name>) {
  if (!mainWindow()) return
  const ask = () => sendTo(mainWindow(), name, ...payload)
  if (heard.has(name)) ask()
  else waiting.set(name, ask)
}

/** The handler of the request's feed. */
export const heardByMainPage = (name: Request) => (isListening: boolean) => {
  if (!isListening) return void heard.delete(name)
  heard.add(name)
  waiting.get(name)?.()
  waiting.delete(name)
}

/** A page that is replaced takes its listeners with it. */
export function followMainPage({ webContents }: BrowserWindow) {
  const forget = () => heard.clear()
  webContents.on('did-navigate', forget)
  webContents.on('render-process-gone', forget)
}
