/** Opens the interpretation sessions to the pages. */
import type { AiSimulPauseCause, AiSimulSessionEvent } from '../bridge/contract'
import { serve } from '../bridge/serve'
import { broadcast } from '../windows'
import {
  closeAiSimulFloatingWindow,
  focusMainWindowForAiSimulPrompt,
  isAiSimulFloatingWindowVisible,
  openAiSimulFloatingWindow,
  openAiSimulListeningSettings,
  restoreAiSimulMainWindowIfHidden,
  setAiSimulFloatingVisibilityListener,
  updateAiSimulFloatingDisplay,
} from './floating-window'
import { getAiSimultaneousInterpretationService } from './interpretation'
import { downloadLanguageConfig } from './language-config'
import {
  parseCloseFloatingOptions,
  parseEndReason,
  parseFloatingOptions,
  parseLanguageUpdate,
  parseListening,
  parseStartOptions,
} from './session-arguments'
import { stopUnseenSession } from './session-end'

/**
 * Stays true once set: a second registration would subscribe again, and each event would then be
 * broadcast twice.
 */
let isRegistered = false

export function registerAiSimultaneousInterpretationIpc() {
  if (isRegistered) return
  isRegistered = true
  const sessions = getAiSimultaneousInterpretationService()
  sessions.subscribe(tellWindows)
  // The pages hear of the change first; then, where the window has gone, the session is stopped
  // unless a live page or a floating window still shows it.
  setAiSimulFloatingVisibilityListener(visible => {
    tellFloatingWindow(visible)
    if (!visible) stopUnseenSession()
  })

  serve('aiSimultaneousInterpretation', {
    downloadLanguageConfig,
    start: options => sessions.start(parseStartOptions(options)),
    // A page can name only a network error as its cause. Anything else, even 'deviceDisconnected',
    // becomes 'user', so that a page's pause doesn't by its cause close the floating window or
    // bring up the main one in `tellWindows`.
    pause: cause => sessions.pause(cause === 'networkError' ? cause : 'user'),
    resume: () => sessions.resume(),
    stop: reason => sessions.stop(parseEndReason(reason)),
    updateLanguage: update => sessions.updateLanguage(parseLanguageUpdate(update)),
    updateListening: listening => sessions.updateListening(parseListening(listening)),
    getSnapshot: () => sessions.getSnapshot(),
    async openFloatingWindow(options) {
      const snapshot = sessions.getSnapshot()
      // A paused session passes, as does every other status outside this list. The refusal is an
      // answer rather than a throw, and carries the snapshot it was judged by.
      if (['idle', 'starting', 'stopping'].includes(snapshot.status)) {
        const message = 'Floating window is available after interpretation starts'
        return { ok: false, error: { code: 'invalidState', message, recoverable: true }, snapshot }
      }
      await openAiSimulFloatingWindow(parseFloatingOptions(options))
      // Read anew, since the session may have changed while the window was opening.
      return { ok: true, snapshot: sessions.getSnapshot() }
    },
    updateFloatingDisplay: options => updateAiSimulFloatingDisplay(parseFloatingOptions(options)),
    closeFloatingWindow(options) {
      closeAiSimulFloatingWindow()
      if (parseCloseFloatingOptions(options).restoreMainWindow) restoreAiSimulMainWindowIfHidden()
      return { ok: true, snapshot: sessions.getSnapshot() }
    },
    openListeningSettings: openAiSimulListeningSettings,
    onEvent(isListening) {
      // The main window's page may begin anew while the floating window is there.
      if (isListening) tellFloatingWindow(isAiSimulFloatingWindowVisible())
    },
  })
}

/**
 * Typed as plain strings so that `tellWindows` can look up both error codes and pause causes in
 * the one list.
 */
const deviceLosses: (string | undefined)[] = ['deviceDisconnected', 'singleEarDisconnected']
/** Pauses about which the main window asks the user. */
const prompts: (AiSimulPauseCause | undefined)[] = [
  'deviceDisconnected',
  'singleEarDisconnected',
  'sessionDurationLimit',
  'serviceError',
]

const tellFloatingWindow = (visible: boolean) => tellWindows({ type: 'floatingWindow', visible })

/**
 * Broadcasts first, then moves the windows. A pause for 'singleEarDisconnected' closes the
 * floating window and brings up the main one; for 'sessionDurationLimit' only the main one comes
 * up; for 'user' neither happens.
 */
function tellWindows(event: AiSimulSessionEvent) {
  broadcast('aiSimultaneousInterpretation.onEvent', event)
  // The floating window, which may be all that is in sight, goes with a session that can't go on.
  if (
    event.type === 'error' &&
    (deviceLosses.includes(event.error.code) || !event.error.recoverable)
  )
    focusMainWindowForAiSimulPrompt()
  if (event.type !== 'status') return
  // Also without an end, where a session that has waited for its meeting could not begin.
  if (event.status === 'idle') closeAiSimulFloatingWindow()
  if (event.status !== 'paused') return
  if (deviceLosses.includes(event.pauseCause)) closeAiSimulFloatingWindow()
  if (prompts.includes(event.pauseCause)) focusMainWindowForAiSimulPrompt()
}
