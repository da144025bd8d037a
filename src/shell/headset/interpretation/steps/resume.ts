/** A resume goes on with the same records. */
import type { AiSimulCommandResult } from '../../../bridge/contract'
import type { Session } from '../session'
import { normalizeError, recoverableError } from '../session-error'
import { closeClients, connectClientPair } from './connections'
import { startNoContentTimer } from './limits'
import { refreshDeviceAvailability, restoreRecorder, silenceRecorder } from './recorder'

/** To be called from within a step of the chain. */
export async function resumeSession(session: Session): Promise<AiSimulCommandResult> {
  const { engine } = session
  const { pauseCause } = engine.snapshot
  // Refused before the headset is asked, and without a status change: the session stays paused
  // with the same cause.
  if (pauseCause === 'meetingDisconnected' && !session.meetingConnected) {
    const message = 'Headset is not connected to the meeting'
    return engine.failure(recoverableError('meetingDisconnected', message))
  }
  if (pauseCause === 'sessionDurationLimit') {
    const message = 'AI simultaneous interpretation session duration limit reached'
    return engine.failure({ code: 'sessionDurationLimit', message, recoverable: false })
  }
  session.log('resumeRequested', { pauseCause })
  // Read anew because the availability held from events may be out of date after a long pause.
  await refreshDeviceAvailability(session)
  if (!session.device.isAvailable) return failForDevice(session)
  if (!session.meetingConnected) {
    // The call was hung up in the pause; the next one resumes the session.
    engine.setStatus('paused', 'meetingDisconnected')
    return engine.success()
  }

  // The old cause is kept with the new status, so that a cancelled resume can return to the same
  // pause.
  engine.setStatus('resuming', pauseCause)
  try {
    await connectClientPair(session)
    // requestStop may have set this while the connections were being opened; throwing lets the
    // catch close them.
    if (session.cancelRequested) throw new Error('AI simul resume was cancelled')
    await goOn(session)
  } catch (failure) {
    closeClients(session)
    // A cancelled resume is no failure: nothing is raised, and the stop that is queued behind this
    // step ends the session from 'paused'.
    if (session.cancelRequested) {
      engine.setStatus('paused', pauseCause)
      return engine.success()
    }
    const error = normalizeError(failure, true)
    session.log('resumeFailed', { code: error.code, message: error.message })
    // Whatever failed, the pause now counts as a network one, while the raised error keeps its own
    // code.
    engine.setStatus('paused', 'networkError')
    engine.raise(error)
    return engine.failure(error)
  }
  // Gives a session in which nobody has spoken yet a fresh five minutes; once there has been
  // speech, this just clears the old timer.
  startNoContentTimer(session)
  session.log('resumeCompleted')
  return engine.success()
}

/** Sound flows again on connections that are open, without another greeting. */
export async function goOn(session: Session) {
  // Both resume and reconnect come here with open connections. The recorder is restored first,
  // then the players, and the gates open last, so a failure on the way leaves them closed and the
  // caller to close the connections.
  const { playback, options } = session
  await restoreRecorder(session)
  try {
    await playback.applyListening(options.listening)
    await playback.startRequired(options.listening)
  } catch (failure) {
    // A session that doesn't go on must not listen either.
    await silenceRecorder(session)
    throw failure
  }
  session.speechGateOpen = true
  session.openMediaGate()
  session.engine.setStatus('running')
}

/**
 * Leaves status and cause as they were, so a later resume can try again. A missing left earbud
 * gives 'Left earbud is disconnected'; with no single side named it is 'Headset is disconnected'.
 */
function failForDevice(session: Session) {
  const { engine, device } = session
  const { missingEarbud, loss: code } = device
  const lost = missingEarbud ? `${missingEarbud === 'left' ? 'Left' : 'Right'} earbud` : 'Headset'
  const error = recoverableError(code, `${lost} is disconnected`)
  session.log('deviceUnavailable', { code, disconnectedSide: missingEarbud })
  engine.emitStatus()
  engine.raise(error)
  return engine.failure(error)
}
