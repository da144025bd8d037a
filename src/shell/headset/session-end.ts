/** No session outlives what shows it. */
import type { BrowserWindow } from 'electron'
import { hasAiSimulFloatingWindow } from './floating-window'
import { getHeadsetService } from './headset'
import { getAiSimultaneousInterpretationService } from './interpretation'

/** A main page that has crashed shows nothing any more; the floating window still may. */
export function stopSessionWithUnseenPage(main: BrowserWindow) {
  main.webContents.on('render-process-gone', () => {
    if (!hasAiSimulFloatingWindow()) void getAiSimultaneousInterpretationService().stop()
  })
}

/** Runs once the quit is allowed: the records are completed before the earbuds are let go. */
export async function releaseHeadset() {
  await getAiSimultaneousInterpretationService().stop('appExit')
  await getHeadsetService().release()
}
