/** Where the features join the shell's start and end. The order within a list is the order of running. */
import type { BrowserWindow } from 'electron'
import { endDownloads } from './downloads'
import {
  closeAiSimulFloatingWindow,
  registerAiSimultaneousInterpretationIpc,
  registerHeadsetIpc,
  releaseHeadset,
  stopSessionWithUnseenPage,
} from './headset'
import { destroyTazuRecorderService, registerTazuIPC, stopTazuWithPage } from './instant-answer'
import { removeOldLogs } from './log-file'
import {
  endQuickAccess,
  registerSavedShortcuts,
  startQuickAccess,
  unregisterShortcuts,
} from './quick-access'
import {
  getRecorderService,
  registerRecorderIpc,
  serveSubtitleRelay,
  stopWithUnseenPage,
} from './realtime'
import { closeOverlay, closePinsAtQuit, registerScreenshotIPC } from './screenshot'
import { releaseCaptureModule } from './sound-capture'
import {
  destroyTextTranslateWindow,
  initTextTranslateWindow,
  serveTextTranslate,
} from './text-translate-window'
import { endUpdates, startUpdates } from './update'

export interface Step {
  run(): unknown
  /** Logged with the error when the step fails; the other steps run all the same. */
  failure: string
}

/** Registered before the main window exists, so that its page finds every operation. */
export const registrations: Step[] = [
  { run: registerRecorderIpc, failure: 'registerRecorderIpc failed:' },
  { run: serveSubtitleRelay, failure: 'serveSubtitleRelay failed:' },
  { run: registerHeadsetIpc, failure: 'registerHeadsetIpc failed:' },
  {
    run: registerAiSimultaneousInterpretationIpc,
    failure: 'registerAiSimultaneousInterpretationIpc failed:',
  },
  { run: registerTazuIPC, failure: 'registerTazuIPC failed:' },
  { run: registerScreenshotIPC, failure: 'registerScreenshotIPC failed:' },
  { run: serveTextTranslate, failure: 'Failed to initialize text translate window:' },
]

/** Runs for every new main window, before its page loads. */
export const mainWindowCreated: ((window: BrowserWindow) => void)[] = [
  startUpdates,
  stopWithUnseenPage,
  stopTazuWithPage,
  stopSessionWithUnseenPage,
  initTextTranslateWindow,
]

/** Runs once the main window exists. */
export const starts: Step[] = [
  { run: startQuickAccess, failure: 'Failed to create quick-access entry:' },
  { run: registerSavedShortcuts, failure: 'shortcut initial register failed:' },
  { run: removeOldLogs, failure: 'Old logs were not removed:' },
]

/** Runs when the main window really closes. */
export const mainWindowClosing: (() => void)[] = [closeOverlay]

/** Hears of every attempt to quit before the user is asked. */
export const quitAttempts: (() => void)[] = [closeOverlay, closePinsAtQuit]

/** Releases what the features hold, once the quit is allowed. */
export const releases: Step[] = [
  { run: releaseHeadset, failure: 'headset release failed:' },
  { run: () => getRecorderService().stopRecording(), failure: 'recorder cleanup failed:' },
  { run: destroyTazuRecorderService, failure: 'ta-zu cleanup failed:' },
  { run: releaseCaptureModule, failure: 'uninitialize failed:' },
  { run: unregisterShortcuts, failure: 'shortcut unregister failed:' },
  { run: endQuickAccess, failure: 'Failed to destroy quick-access entry:' },
  { run: destroyTextTranslateWindow, failure: 'Failed to destroy text translate window:' },
  { run: closeAiSimulFloatingWindow, failure: 'AI interpretation window cleanup failed:' },
  { run: endUpdates, failure: 'Failed to end the download of an update:' },
  { run: endDownloads, failure: 'Failed to end the downloads:' },
]
