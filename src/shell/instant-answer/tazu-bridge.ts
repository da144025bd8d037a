/** Connects the instant answers with the pages. */
import type { BrowserWindow } from 'electron'
import { messageOf } from '@/common/error-message'
import type { TazuIpcResult } from '../bridge/contract'
import { serve } from '../bridge/serve'
import { broadcast } from '../windows'
import { getTazuLogPath, tazuLog } from './answer-log'
import type { TazuServerEvent } from './server-event'
import { TazuRecorderService } from './tazu-recorder-service'

/**
 * Made on first use and dropped by `destroyTazuRecorderService`, so a call after that gets a fresh
 * recorder that is idle.
 */
let service: TazuRecorderService | undefined
/** Sessions whose last words are still on their way. */
let ending: Promise<unknown> = Promise.resolve()

function getTazuRecorderService() {
  service ??= new TazuRecorderService({
    onStatusChange: status => broadcast('tazu.onStatusChanged', status),
    onServerEvent: broadcastEvent,
    onError: error => broadcast('tazu.onError', error),
  })
  return service
}

/**
 * 'error' and 'pong' have no case and reach no page from here; errors go to the pages through the
 * recorder's `onError`.
 */
function broadcastEvent(event: TazuServerEvent) {
  switch (event.type) {
    case 'session_started':
      return broadcast('tazu.onSessionStarted', event.content)
    case 'asr_partial':
      return broadcast('tazu.onAsrPartial', event.content)
    case 'transcription':
      return broadcast('tazu.onTranscription', event.content)
    case 'answer_start':
      return broadcast('tazu.onAnswerStart', event.content)
    case 'answer_chunk':
      return broadcast('tazu.onAnswerChunk', event.content)
    case 'answer_done':
      return broadcast('tazu.onAnswerDone', event.content)
    case 'answer_cancelled':
      return broadcast('tazu.onAnswerCancelled', event.content)
    case 'session_ended':
      return broadcast('tazu.onSessionEnded', event.content)
  }
}

export function registerTazuIPC() {
  serve('tazu', {
    start: options => answer(recorder => recorder.startRecording(options)),
    stop: () => answer(recorder => recorder.stopRecording()),
    pause: () => order(recorder => recorder.pauseRecording()),
    resume: () => answer(resume),
    cancelAnswer: ({ qaId, reason }) =>
      answer(recorder => ({ success: recorder.cancelAnswer(qaId, reason) })),
    changeLanguage: ({ language }) => order(recorder => recorder.changeLanguage(language)),
    log({ event, details }) {
      tazuLog(event, details)
      return { success: true, path: getTazuLogPath() }
    },
  })
}

/**
 * Turns whatever `act` throws into a result, so that a page gets `success: false` with the message
 * instead of a rejected call.
 */
async function answer(
  act: (recorder: TazuRecorderService) => TazuIpcResult | Promise<TazuIpcResult>,
): Promise<TazuIpcResult> {
  try {
    // The await is needed: a promise returned without it would reject outside this try.
    return await act(getTazuRecorderService())
  } catch (error) {
    return { success: false, error: messageOf(error) }
  }
}

/**
 * For acts without a result: success means only that nothing was thrown. A pause that fails is
 * told by the event PAUSE_FAILED, not by this answer.
 */
const order = (act: (recorder: TazuRecorderService) => void) =>
  answer(recorder => {
    act(recorder)
    return { success: true }
  })

/**
 * The recorder answers only yes or no. False also stands for a session that wasn't paused or was
 * stopped while connecting; the cause of a real failure comes with the event RESUME_FAILED.
 */
async function resume(recorder: TazuRecorderService): Promise<TazuIpcResult> {
  tazuLog('ipc_resume_requested')
  const success = await recorder.resumeRecording()
  tazuLog('ipc_resume_result', { success })
  return success ? { success } : { success, error: '恢复录音失败' }
}

/** A page that is loaded anew knows nothing of the session before, which must not listen on unseen. */
export function stopTazuWithPage(main: BrowserWindow) {
  // The first load of the page navigates too, but then there is usually no recorder yet and
  // nothing to end.
  const stop = () => void destroyTazuRecorderService()
  main.webContents.on('did-navigate', stop)
  main.webContents.on('render-process-gone', stop)
  main.on('closed', stop)
}

export function destroyTazuRecorderService() {
  // Adds to the sessions still ending instead of replacing them: a second call right after the
  // first finds no service, yet its promise still waits for the first one's last words.
  ending = Promise.all([ending, service?.destroy()])
  service = undefined
  return ending
}
