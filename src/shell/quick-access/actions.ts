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
    const recorder = getRecorderService()
    const status = recorder.getStatus()
    if (status === 'recording') void recorder.pauseRecording()
    if (status === 'paused') void recorder.resumeRecording()
  },
  stopSi() {
    const recorder = getRecorderService()
    if (recorder.getStatus() !== 'idle') void recorder.stopRecording()
  },
  screenshotTranslate: options => askMainPage('screenshot.onRequestStart', options),
}

export function invokeAction(action: ShortcutAction, options?: CaptureOptions) {
  handlers[action](options)
}
