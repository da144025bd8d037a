/** A pause ends both connections and keeps their records open. */
import type { AiSimulCommandResult, AiSimulPauseCause } from '../../../bridge/contract'
import { LEASE_OWNER } from '../engine'
import { SIDES } from '../route/protocol'
import type { Session } from '../session'
import { normalizeError } from '../session-error'
import { closeClients, finishClients } from './connections'
import { logRecorderFailure, silenceLater } from './recorder'
import { failSession } from './stop'

/** The headset itself is the reason, so it may refuse what a pause asks of it. */
const deviceCauses: AiSimulPauseCause[] = [
  'meetingDisconnected',
  'deviceDisconnected',
  'singleEarDisconnected',
]
const incompleteFinish: Partial<Record<AiSimulPauseCause, string>> = {
  networkError: 'networkPauseWsFinishIncomplete',
  serviceError: 'servicePauseWsFinishIncomplete',
}

/** To be called from within a step of the chain. */
export async function pauseSession(
  session: Session,
  cause: AiSimulPauseCause,
  recorderAlreadyInterrupted = false,
): Promise<AiSimulCommandResult> {
  const { engine } = session
  session.log('pauseRequested', { cause, recorderAlreadyInterrupted })
  engine.setStatus('pausing', cause)
  session.greeting?.cancel()
  session.closeGates()
  try {
    await pauseHeadset(session, cause, recorderAlreadyInterrupted)
    const { completed } = await finishClients(session, false)
    closeClients(session)
    if (completed < SIDES.length) {
      // The user knows of no failure: the end tells that what was on its way may be missing.
      const isPlanned = cause === 'user' || cause === 'sessionDurationLimit'
      if (isPlanned && !session.cancelRequested) session.hasFailedRoute = true
      const event = incompleteFinish[cause] ?? 'devicePauseWsFinishIncomplete'
      session.log(event, { completedRoutes: completed })
    }
  } catch (failure) {
    // A stop that was asked for meanwhile follows.
    if (session.cancelRequested) return engine.success()
    return failSession(session, failure)
  }
  engine.transcripts.forceSegmentation(session.routes)
  engine.publisher.publish(true)
  engine.setStatus('paused', cause)
  session.log('pauseCompleted', { cause, canResume: engine.canResume })
  return engine.success()
}

export async function pauseHeadset(
  session: Session,
  cause: AiSimulPauseCause,
  recorderAlreadyInterrupted = false,
) {
  /** Also where the headset has been lost since the pause began. */
  const mayRefuse = () => deviceCauses.includes(cause) || !session.device.isAvailable
  try {
    await session.playback.stopAll()
  } catch (failure) {
    if (!mayRefuse() && !recorderAlreadyInterrupted) throw failure
    session.playback.forgetPlayers()
    const { code } = normalizeError(failure)
    session.log('devicePausePlayerStopFailed', { code })
  }
  if (recorderAlreadyInterrupted) return
  const pauseReason = cause === 'sessionDurationLimit' ? { pauseReason: 1 } : {}
  try {
    const options = { ...session.recorderProgress, ...pauseReason }
    await session.headset.pauseRecorder(options, LEASE_OWNER)
  } catch (failure) {
    const state = await logRecorderFailure(session, 'pauseRecorder', failure)
    // A lost headset that is back, or another use of its microphones, has ended the recording already.
    const isSilent = state !== undefined && state !== 'recording'
    if (!mayRefuse() && !isSilent) throw failure
    silenceLater(session)
  }
}
