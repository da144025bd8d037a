/** What the global shortcuts, the tray and the floating ball do. */
import type { CaptureOptions, ShortcutAction } from '../bridge/contract'
import { askMainPage } from '../main-page'
import { getRecorderService } from '../realtime'
import { bringForward, mainWindow } from '../windows'

const handlers: Record<ShortcutAction, (options?: CaptureOptions) => void> = {
  openClient: () => bringForward(mainWindow()),
  /** The main window stays where it is: whoever interprets looks at something else. */
  openSi: () => askMainPage('shortcut.onOpenSi'),
  pauseSi() {
    const status = getRecorderService().getStatus()
    if (status === 'recording') void attempt('pauseRecording')
    if (status === 'paused') void attempt('resumeRecording')
  },
  stopSi() {
    if (getRecorderService().getStatus() !== 'idle') void attempt('stopRecording')
  },
  screenshotTranslate: options => askMainPage('screenshot.onRequestStart', options),
}

async function attempt(step: 'pauseRecording' | 'resumeRecording' | 'stopRecording') {
  try {
    await getRecorderService()[step]()
  } catch (error) {
    console.error(`[shortcut] ${step} failed:`, error)
  }
}

export function invokeAction(action: ShortcutAction, options?: CaptureOptions) {
  handlers[action](options)
}
