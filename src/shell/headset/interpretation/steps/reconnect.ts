/** What a session does when a route fails while it runs. */
import { LOGON_FAILED } from '@/common/speech-cloud-frame'
import type { AiSimulError, AiSimulSide } from '../../../bridge/contract'
import { until } from '../../../waiting'
import type { Session } from '../session'
import { DURATION_LIMIT_REACHED, normalizeError, recoverableError } from '../session-error'
import { closeClients, connectClientPair, finishClients } from './connections'
import { reachDurationLimit } from './limits'
import { silenceRecorder } from './recorder'
import { goOn } from './resume'
import { failSession, requestStop, stopSession } from './stop'

/** Before each attempt to connect again, in milliseconds. */
export const AUTO_RETRY_DELAYS_MS = [1000, 2000, 4000]

type Cause = 'networkError' | 'serviceError'

/** The service has given up a route, or said something that nobody understands. */
export function handleFatalError(session: Session, side: AiSimulSide, failure: Error) {
  // A failure told after the session has left 'running' is dropped here; the step that took it out
  // of that state deals with its connections.
  if (!session.isRunning) return
  const { engine } = session
  const { code, message } = normalizeError(failure)
  // Reaching the limit is no fault of a route: returning before hasFailedRoute is set leaves the
  // records free to end as 'complete'.
  if (code === DURATION_LIMIT_REACHED) return reachDurationLimit(session)
  const error: AiSimulError = { code, message, recoverable: code !== LOGON_FAILED, side }
  // Remembered beyond a successful reconnect: while it is set, saveRecords doesn't answer
  // 'complete', even if both sides finish properly.
  session.hasFailedRoute = true
  session.closeGates()
  engine.snapshot.lastError = error
  session.log('wsFatal', { side, code })
  if (error.recoverable) return startAutomaticReconnect(session, 'serviceError', error)
  // The stop is a queued step, so the status changes here at once instead of waiting for its turn.
  engine.setStatus('stopping', engine.snapshot.pauseCause)
  engine.raise(error)
  void requestStop(engine, 'fatalError')
}

/**
 * Called when a connection closes unexpectedly, and by handleFatalError with the service's own
 * error, which serves as the last error until an attempt fails with another.
 */
export function startAutomaticReconnect(
  session: Session,
  cause: Cause = 'networkError',
  firstError?: AiSimulError,
) {
  // Later signs of the same loss find the session reconnecting.
  if (!session.isRunning) return
  // Set before the step is queued: a second call then returns above, and isWanted expects this
  // status when the step begins.
  session.engine.setStatus('reconnecting', cause)
  session.closeGates()
  session.react(() => reconnect(session, cause, firstError))
}

/**
 * Runs as one step: it takes down sound, recorder and connections, then tries to build them up
 * again. The waits are 1, 2 and 4 seconds, so giving up takes at least 7 seconds plus the time of
 * the attempts themselves.
 */
async function reconnect(session: Session, cause: Cause, firstError?: AiSimulError) {
  const { engine } = session
  const isWanted = () => !session.cancelRequested && engine.snapshot.status === 'reconnecting'
  if (!isWanted()) return
  session.greeting?.cancel()
  session.closeGates()
  try {
    await session.playback.stopAll()
  } catch (failure) {
    if (session.cancelRequested) return
    // With the headset there, players that won't stop end the session. With the headset gone that
    // was to be expected, and the players are merely forgotten.
    if (session.device.isAvailable) {
      await failSession(session, failure)
      return
    }
    session.playback.forgetPlayers()
  }
  await silenceRecorder(session)
  // The old connections are finished before they are closed; the false keeps the records open, as
  // in a pause, so that the next connections can go on with them.
  await finishClients(session, false)
  closeClients(session)

  let lastError = firstError
  for (const [index, delayMs] of AUTO_RETRY_DELAYS_MS.entries()) {
    const attempt = index + 1
    session.log('reconnectScheduled', { attempt, delayMs, cause })
    await until(() => !isWanted(), delayMs)
    // Asked again after the wait, since a stop may have come meanwhile; its own step is queued
    // behind this one and can't begin until this returns.
    if (!isWanted()) return
    // No further attempts without a headset: the session pauses with the loss as its cause, and a
    // resume looks at the device anew.
    if (!session.device.isAvailable) return engine.setStatus('paused', session.device.loss)
    try {
      await connectClientPair(session)
      // Thrown rather than returned, so that the catch below closes the connections that were just
      // opened.
      if (session.cancelRequested) throw new Error('AI simul reconnect was cancelled')
      await goOn(session)
      session.log('reconnectSucceeded', { attempt, cause })
      return
    } catch (failure) {
      closeClients(session)
      if (session.cancelRequested) return
      lastError = normalizeError(failure, true)
    }
    const { code } = lastError
    // A refused logon ends the retries at once. This already runs within a step, so it calls
    // stopSession directly instead of waiting for a queued one.
    if (code === LOGON_FAILED) {
      engine.raise({ ...lastError, recoverable: false })
      await stopSession(session, 'fatalError')
      return
    }
    // resumeSession refuses to go on from this cause, so the pause can't be resumed into another
    // refusal.
    if (code === DURATION_LIMIT_REACHED) return engine.setStatus('paused', 'sessionDurationLimit')
    engine.snapshot.lastError = lastError
    session.log('reconnectFailed', { attempt, code, cause })
  }
  const message = 'AI simultaneous interpretation network reconnection failed'
  // After a service failure the user is told the latest error, which may come from the last
  // attempt; after a network failure it is one general message, whatever the attempts said.
  const error =
    cause === 'serviceError' && lastError ? lastError : recoverableError('networkError', message)
  engine.setStatus('paused', cause)
  engine.raise({ ...error, recoverable: true })
}
