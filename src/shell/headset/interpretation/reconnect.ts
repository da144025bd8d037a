/** What a session does when a route fails while it runs. */
import { LOGON_FAILED } from '@/common/speech-cloud-frame'
import type { AiSimulError, AiSimulSide } from '../../bridge/contract'
import { closeClients, connectClientPair, createClients, finishClients } from './connections'
import type { Engine } from './engine'
import { reachDurationLimit } from './limits'
import { silenceRecorder } from './recorder'
import { goOn } from './resume'
import type { Session } from './session'
import { DURATION_LIMIT_REACHED, normalizeError, recoverableError } from './session-error'
import { failSession, requestStop, stopSession } from './stop'
import { wait } from './time-limit'

/** Before each attempt to connect again, in milliseconds. */
export const AUTO_RETRY_DELAYS_MS = [1000, 2000, 4000]
/**
 * Upper bound of one nap in waitWhile, and so about the longest time that a cancellation goes
 * unnoticed there.
 */
const CANCEL_CHECK_MS = 50

type Cause = 'networkError' | 'serviceError'

/** The service has given up a route, or said something that nobody understands. */
export function handleFatalError(
  engine: Engine,
  session: Session,
  side: AiSimulSide,
  failure: Error,
) {
  if (!engine.isRunning(session)) return
  const { code, message } = normalizeError(failure)
  // A spent duration is no failure of the route: it leads to a pause and must not mark the side as
  // failed or start a reconnect.
  if (code === DURATION_LIMIT_REACHED) return reachDurationLimit(engine, session)
  // A refused login is the one code here that ends the session; other codes lead to a reconnect.
  const error: AiSimulError = { code, message, recoverable: code !== LOGON_FAILED, side }
  session.failedSides.add(side)
  engine.closeGates(session)
  engine.snapshot.lastError = error
  engine.log(session, 'wsFatal', { side, code })
  if (error.recoverable) return startAutomaticReconnect(engine, session, 'serviceError', error)
  engine.setStatus('stopping', engine.snapshot.pauseCause)
  engine.raise(error)
  void requestStop(engine, 'fatalError')
}

export function startAutomaticReconnect(
  engine: Engine,
  session: Session,
  cause: Cause,
  firstError?: AiSimulError,
) {
  // Later signs of the same loss find the session reconnecting.
  if (!engine.isRunning(session)) return
  // Status and gates change at once, while the slow part waits for its turn in the chain. Until
  // then a stop may overtake it, so reconnect checks first whether it is still wanted.
  engine.setStatus('reconnecting', cause)
  engine.closeGates(session)
  engine.react(() => reconnect(engine, session, cause, firstError))
}

async function reconnect(
  engine: Engine,
  session: Session,
  cause: Cause,
  firstError?: AiSimulError,
) {
  // Asked anew after the waits, since the session, its cancellation and the status can change
  // during an await.
  const isWanted = () =>
    engine.isCurrent(session) &&
    !session.cancelRequested &&
    engine.snapshot.status === 'reconnecting'
  if (!isWanted()) return
  session.greeting?.cancel()
  engine.closeGates(session)
  try {
    await session.playback.stopAll()
  } catch (failure) {
    await failSession(engine, failure)
    return
  }
  // The microphones rest during the attempts; goOn wakes them through restoreRecorder. How many
  // routes confirm their end doesn't matter here, as one may already be broken.
  await silenceRecorder(engine, session)
  await finishClients(session, false)
  closeClients(session)

  let lastError = firstError
  // The delays add up to 7000 ms, besides the time that connecting itself takes.
  for (const [index, delayMs] of AUTO_RETRY_DELAYS_MS.entries()) {
    const attempt = index + 1
    engine.log(session, 'reconnectScheduled', { attempt, delayMs, cause })
    await waitWhile(isWanted, delayMs)
    if (!isWanted()) return
    if (!session.device.isAvailable) return engine.setStatus('paused', 'deviceDisconnected')
    try {
      createClients(engine, session)
      await connectClientPair(session)
      if (session.cancelRequested) throw new Error('AI simul reconnect was cancelled')
      await goOn(engine, session)
      engine.log(session, 'reconnectSucceeded', { attempt, cause })
      return
    } catch (failure) {
      // Also removes a pair of which only one side connected, before the next attempt creates
      // another.
      closeClients(session)
      if (session.cancelRequested) return
      lastError = normalizeError(failure, true)
    }
    // Two codes end the loop early, because another attempt would meet the same answer: a refused
    // login stops the session, a spent duration pauses it.
    const { code } = lastError
    if (code === LOGON_FAILED) {
      engine.raise({ ...lastError, recoverable: false })
      await stopSession(engine, 'fatalError')
      return
    }
    if (code === DURATION_LIMIT_REACHED) return engine.setStatus('paused', 'sessionDurationLimit')
    engine.snapshot.lastError = lastError
    engine.log(session, 'reconnectFailed', { attempt, code, cause })
  }
  const message = 'AI simultaneous interpretation network reconnection failed'
  // After a service error the user is told what the last attempt met, for instance the third
  // failure rather than the first. A network error gets the general message.
  const error =
    cause === 'serviceError' && lastError ? lastError : recoverableError('networkError', message)
  engine.setStatus('paused', cause)
  engine.raise({ ...error, recoverable: true })
}

/**
 * Returns when the time is up or soon after isWanted turns false, without saying which, so the
 * caller must ask again. With 30 ms left it naps 30 ms instead of 50, and never less than 1 ms.
 */
export async function waitWhile(isWanted: () => boolean, milliseconds: number) {
  const end = performance.now() + milliseconds
  while (isWanted() && performance.now() < end)
    await wait(Math.min(CANCEL_CHECK_MS, Math.max(1, end - performance.now())))
}
