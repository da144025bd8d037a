/** A resume goes on with the same records. */
import type { AiSimulCommandResult } from '../../bridge/contract'
import { closeClients, connectClientPair, createClients } from './connections'
import type { Engine } from './engine'
import { startNoContentTimer } from './limits'
import { refreshDeviceAvailability, restoreRecorder, silenceRecorder } from './recorder'
import type { Session } from './session'
import { normalizeError, recoverableError } from './session-error'

/** To be called from within a step of the chain. */
export async function resumeSession(engine: Engine): Promise<AiSimulCommandResult> {
  const { session, snapshot } = engine
  if (!session || snapshot.status !== 'paused') return engine.invalidState('resume')
  const { pauseCause } = snapshot
  // meetWorkState resumes such a session by itself once a meeting is there, so only a request made
  // without one is turned down here.
  if (pauseCause === 'meetingDisconnected' && !session.meetingConnected) {
    const message = 'Headset is not connected to the meeting'
    return engine.failure(recoverableError('meetingDisconnected', message))
  }
  // The limit stays reached, hence an error that is not recoverable and no attempt to connect.
  if (pauseCause === 'sessionDurationLimit') {
    const message = 'AI simultaneous interpretation session duration limit reached'
    return engine.failure({ code: 'sessionDurationLimit', message, recoverable: false })
  }
  engine.log(session, 'resumeRequested', { pauseCause })
  // Asks the headset before judging it, as the last event may be outdated. If it can't answer, the
  // state known so far decides.
  await refreshDeviceAvailability(engine, session)
  if (!session.device.isAvailable) return failForDevice(engine, session)
  if (!session.meetingConnected) {
    // The call was hung up in the pause; the next one resumes the session.
    engine.setStatus('paused', 'meetingDisconnected')
    return engine.success()
  }

  // The old cause goes along with the new status and is also kept in pauseCause, so a cancelled
  // resume can return to exactly the pause that it came from.
  engine.setStatus('resuming', pauseCause)
  try {
    createClients(engine, session)
    await connectClientPair(session)
    // Thrown so that cancellation shares the cleanup in the catch, which then reports success:
    // being called off is no failure to tell the user about.
    if (session.cancelRequested) throw new Error('AI simul resume was cancelled')
    await goOn(engine, session)
  } catch (failure) {
    closeClients(session)
    if (session.cancelRequested) {
      engine.setStatus('paused', pauseCause)
      return engine.success()
    }
    const error = normalizeError(failure, true)
    engine.log(session, 'resumeFailed', { code: error.code, message: error.message })
    engine.setStatus('paused', 'networkError')
    engine.raise(error)
    return engine.failure(error)
  }
  // Only a resume starts this timer anew; a reconnect, which also passes through goOn, doesn't.
  startNoContentTimer(engine, session)
  engine.log(session, 'resumeCompleted')
  return engine.success()
}

/** Sound flows again on connections that are open, without another greeting. */
export async function goOn(engine: Engine, session: Session) {
  // Shared by resume and reconnect, whose clients must already be connected. It throws if the
  // recorder or the playback fails, and the caller then closes the clients and chooses the status.
  const { playback, options } = session
  await restoreRecorder(engine, session)
  try {
    await playback.applyListening(options.listening)
    await playback.startRequired(options.listening)
  } catch (failure) {
    // A session that doesn't go on must not listen either.
    await silenceRecorder(engine, session)
    throw failure
  }
  // The gates open only after recorder and playback have both succeeded, so a failed attempt lets
  // no sound through.
  session.speechGateOpen = true
  engine.openMediaGate(session)
  engine.setStatus('running')
}

/**
 * The session stays paused with its cause unchanged; the status is sent again because the refresh
 * may have changed what is known of the earbuds. One missing earbud is named by its side, anything
 * else counts as a lost headset.
 */
function failForDevice(engine: Engine, session: Session) {
  const { missingEarbud } = session.device
  const error = missingEarbud
    ? recoverableError(
        'singleEarDisconnected',
        `${missingEarbud === 'left' ? 'Left' : 'Right'} earbud is disconnected`,
      )
    : recoverableError('deviceDisconnected', 'Headset is disconnected')
  engine.log(session, 'deviceUnavailable', { code: error.code, disconnectedSide: missingEarbud })
  engine.emitStatus()
  engine.raise(error)
  return engine.failure(error)
}
