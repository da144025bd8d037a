import { createHeadsetError } from '@/common/headset-error'
import type {
  HeadsetRecorderPauseOptions,
  HeadsetRecorderResumeOptions,
  HeadsetRecorderStartOptions,
} from '@/shell/bridge/contract'
import type { DesktopBridge } from '../../foundation/bridge'
import type { HeadsetState, RecorderSession } from './headset-state'

type Recorder = DesktopBridge['headset']['recorder']

export interface RecorderStep {
  operation: string
  /** Raises an error when the earbuds are in no state for it. */
  check: () => void
  during: (session: RecorderSession) => RecorderSession
  call: (recorder: Recorder) => Promise<void>
  after: (session: RecorderSession) => RecorderSession
}

const RESUMABLE = ['paused', 'readyToResume', 'interrupted']

/** What a page may do with the earbuds' recorder; `run` carries it out. */
export function useRecorderActions(
  { known: { recorder } }: HeadsetState,
  isBusy: () => boolean,
  run: (step: RecorderStep) => Promise<void>,
) {
  const invalidState = (message: string, operation: string) =>
    createHeadsetError('invalidState', message, operation)

  function checkSession(operation: string, sessionId: string, mode?: string) {
    const what =
      (sessionId !== recorder.value.sessionId && 'sessionId') ||
      (mode !== undefined && mode !== recorder.value.mode && 'mode')
    if (!what) return
    const message = `Recorder ${what} does not match the active session`
    throw createHeadsetError('sessionConflict', message, operation)
  }

  const startRecorder = (options: HeadsetRecorderStartOptions) => {
    const operation = 'startRecorder'
    return run({
      operation,
      check() {
        if (isBusy()) throw invalidState('Another recorder operation is in progress', operation)
        if (!['idle', 'failed'].includes(recorder.value.state))
          throw invalidState('Recorder session is already active', operation)
      },
      during: () => ({ ...options, state: 'starting' }),
      call: recorder => recorder.start(options),
      after: session => ({ ...session, state: 'recording' }),
    })
  }

  const pauseRecorder = (options: HeadsetRecorderPauseOptions) => {
    const operation = 'pauseRecorder'
    return run({
      operation,
      check() {
        checkSession(operation, options.sessionId, options.mode)
        if (isBusy() || recorder.value.state !== 'recording')
          throw invalidState('Recorder is not in a pausable state', operation)
      },
      during: session => ({ ...session, state: 'pausing' }),
      call: recorder => recorder.pause(options),
      after: session => ({ ...session, state: 'paused' }),
    })
  }

  const resumeRecorder = (options: HeadsetRecorderResumeOptions) => {
    const operation = 'resumeRecorder'
    return run({
      operation,
      check() {
        checkSession(operation, options.sessionId, options.mode)
        if (isBusy() || !RESUMABLE.includes(recorder.value.state))
          throw invalidState('Recorder is not in a resumable state', operation)
      },
      during: session => ({ ...session, state: 'resuming' }),
      call: recorder => recorder.resume(options),
      after: session => ({ ...session, state: 'recording' }),
    })
  }

  const stopRecorder = (sessionId: string) => {
    const operation = 'stopRecorder'
    return run({
      operation,
      check() {
        checkSession(operation, sessionId)
        if (isBusy() || recorder.value.state === 'idle')
          throw invalidState('Recorder is not in a stoppable state', operation)
      },
      during: session => ({ ...session, state: 'stopping' }),
      call: recorder => recorder.stop(sessionId),
      after: () => ({ state: 'idle' }),
    })
  }

  return { startRecorder, pauseRecorder, resumeRecorder, stopRecorder }
}
