/** No session outlives what shows it. */
import type { BrowserWindow } from 'electron'
import { hasLivePage } from '../close-protocol'
import { getHeadsetService } from './earbuds/headset'
import { hasAiSimulFloatingWindow } from './floating-window'
import { getAiSimultaneousInterpretationService } from './interpretation'

/** Without the main window's page a session goes on only where the floating window still shows it. */
export function stopUnseenSession() {
  if (hasLivePage() || hasAiSimulFloatingWindow()) return
  void getAiSimultaneousInterpretationService().stop()
}

export function stopSessionWithUnseenPage(main: BrowserWindow) {
  main.webContents.on('render-process-gone', stopUnseenSession)
}

/** Runs once the quit is allowed: the records are completed before the earbuds are let go. */
export async function releaseHeadset() {
  await getAiSimultaneousInterpretationService().stop('appExit')
  await getHeadsetService().release()
}
