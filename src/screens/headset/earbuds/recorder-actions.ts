/*
 * Describes starting, pausing, resuming and stopping the earbuds' recorder as steps that are
 * handed to `run`. A step bundles the check that may refuse it, the bridge call, and two functions
 * that derive the session for the time during the call and after it. The checks read the shared
 * recorder state when `refusal` is called, not when the step is built.
 */
import type {
  HeadsetRecorderPauseOptions,
  HeadsetRecorderResumeOptions,
  HeadsetRecorderStartOptions,
} from '@/shell/bridge/contract'
import type { DesktopBridge } from '../../foundation/bridge'
import type { HeadsetState, RecorderSession } from './headset-state'

type Recorder = DesktopBridge['headset']['recorder']

type Refusal = [code: string, message: string]

export interface RecorderStep {
  operation: string
  /** Why the earbuds are in no state for it. */
  refusal: () => Refusal | undefined
  during: (session: RecorderSession) => RecorderSession
  call: (recorder: Recorder) => Promise<void>
  after: (session: RecorderSession) => RecorderSession
}

/**
 * A failed session is not among these: it can be stopped or started anew, but not resumed.
 */
const RESUMABLE = ['paused', 'readyToResume', 'interrupted']

/** What a page may do with the earbuds' recorder; `run` carries it out. */
export function useRecorderActions(
  { known: { recorder } }: HeadsetState,
  isBusy: () => boolean,
  run: (step: RecorderStep) => Promise<void>,
) {
  // Gives undefined when nothing is wrong, so checks can be chained with `??` and the first
  // refusal wins.
  const invalidIf = (isInvalid: boolean, message: string): Refusal | undefined =>
    isInvalid ? ['invalidState', message] : undefined

  // Compares the id first, and the mode only if one is passed. With session `s1` active, a request
  // for `s2` is refused with "Recorder sessionId does not match the active session", whatever its
  // mode.
  function conflict(sessionId: string, mode?: string): Refusal | undefined {
    const what =
      (sessionId !== recorder.value.sessionId && 'sessionId') ||
      (mode !== undefined && mode !== recorder.value.mode && 'mode')
    return what
      ? ['sessionConflict', `Recorder ${what} does not match the active session`]
      : undefined
  }

  const startRecorder = (options: HeadsetRecorderStartOptions) =>
    run({
      operation: 'startRecorder',
      refusal: () =>
        invalidIf(isBusy(), 'Another recorder operation is in progress') ??
        invalidIf(
          !['idle', 'failed'].includes(recorder.value.state),
          'Recorder session is already active',
        ),
      // Builds the session from the options alone, so nothing of a failed one before it is carried
      // over.
      during: () => ({ ...options, state: 'starting' }),
      call: recorder => recorder.start(options),
      after: session => ({ ...session, state: 'recording' }),
    })

  const pauseRecorder = (options: HeadsetRecorderPauseOptions) =>
    run({
      operation: 'pauseRecorder',
      // The conflict comes first, so a request for another session is told so even while the
      // recorder is busy.
      refusal: () =>
        conflict(options.sessionId, options.mode) ??
        invalidIf(
          isBusy() || recorder.value.state !== 'recording',
          'Recorder is not in a pausable state',
        ),
      during: session => ({ ...session, state: 'pausing' }),
      call: recorder => recorder.pause(options),
      after: session => ({ ...session, state: 'paused' }),
    })

  const resumeRecorder = (options: HeadsetRecorderResumeOptions) =>
    run({
      operation: 'resumeRecorder',
      refusal: () =>
        conflict(options.sessionId, options.mode) ??
        invalidIf(
          isBusy() || !RESUMABLE.includes(recorder.value.state),
          'Recorder is not in a resumable state',
        ),
      during: session => ({ ...session, state: 'resuming' }),
      call: recorder => recorder.resume(options),
      after: session => ({ ...session, state: 'recording' }),
    })

  const stopRecorder = (sessionId: string) =>
    run({
      operation: 'stopRecorder',
      // Any state but `idle` will do, `failed` included, and no mode is compared.
      refusal: () =>
        conflict(sessionId) ??
        invalidIf(
          isBusy() || recorder.value.state === 'idle',
          'Recorder is not in a stoppable state',
        ),
      during: session => ({ ...session, state: 'stopping' }),
      call: recorder => recorder.stop(sessionId),
      // Drops the id and mode too; with this session in place, a second stop with the same id
      // meets `sessionConflict` before the idle check.
      after: () => ({ state: 'idle' }),
    })

  return { startRecorder, pauseRecorder, resumeRecorder, stopRecorder }
}
