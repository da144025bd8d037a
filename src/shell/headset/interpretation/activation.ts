/** Brings a session to life, once the headset is in a meeting. */
import { randomUUID } from 'node:crypto'
import { LOGON_FAILED } from '@/common/speech-cloud-frame'
import {
  closeClients,
  connectClientPair,
  createClients,
  endBegunRecords,
  protocolOf,
} from './connections'
import type { Engine } from './engine'
import { startGreeting } from './greeting'
import { startDurationCheck, startNoContentTimer } from './limits'
import { maskIdentifier } from './mask-identifier'
import type { AiSimulProtocolConfig } from './protocol'
import { AUTO_RETRY_DELAYS_MS, waitWhile } from './reconnect'
import { startRecorder } from './recorder'
import type { Session } from './session'
import { DURATION_LIMIT_REACHED, normalizeError } from './session-error'
import { COMPRESSION_RATIO } from './session-uplink'
import { cleanUp } from './stop'

const cancelled = () => new Error('AI simul start was cancelled')

export async function activateSession(
  engine: Engine,
  session: Session,
  protocol: AiSimulProtocolConfig,
) {
  // A session is activated at most once: nothing is awaited between this check and the setting of
  // the flag, so two calls can't both pass.
  if (!engine.isCurrent(session) || session.cancelRequested || session.activationStarted) return
  session.activationStarted = true
  const { playback, options, meetingConnected } = session
  const { listening } = options
  const { endpoint } = protocol
  engine.log(session, 'activationStarted', { meetingConnected, listening, endpoint })

  await startRecorder(engine, session)
  engine.log(session, 'headsetRecorderStarted', {
    recorderSessionId: maskIdentifier(session.recorderSessionId),
    mode: session.recorder.mode,
    compressionRatio: COMPRESSION_RATIO,
  })
  await playback.applyListening(listening)
  engine.log(session, 'headsetListeningApplied', { listening })

  createClients(engine, session, protocol)
  await connectWithRetries(engine, session, protocol)
  engine.log(session, 'wsClientsConnected', { connectedSides: Object.keys(session.clients) })
  // The connection can succeed although a cancel came meanwhile, so it is asked again before any
  // player starts.
  if (session.cancelRequested) throw cancelled()

  await playback.startRequired(listening)
  engine.log(session, 'headsetPlayersReady', { startedSides: playback.startedSides })
  if (!engine.isCurrent(session) || session.cancelRequested) throw cancelled()

  // Comes only once recorder, clients and players are ready. Nothing is awaited from the check
  // above to the end, so no cancel can slip in between.
  engine.openMediaGate(session)
  startDurationCheck(engine, session)
  engine.setStatus('running')
  startNoContentTimer(engine, session)
  startGreeting(engine, session, protocol)
}

/** Every attempt begins new records, so that none is left with half a start. */
async function connectWithRetries(
  engine: Engine,
  session: Session,
  protocol: AiSimulProtocolConfig,
) {
  // Ends only by a return or a throw. The await in the return is needed: without it a failed
  // connection would leave the try uncaught.
  for (let attempt = 0; ; attempt++) {
    try {
      return await connectClientPair(session)
    } catch (failure) {
      const { code } = normalizeError(failure, true)
      // Undefined once the delays are used up, which ends the retries: with two delays, the third
      // failure is thrown.
      const delayMs = AUTO_RETRY_DELAYS_MS[attempt]
      const isFinal = [LOGON_FAILED, DURATION_LIMIT_REACHED].includes(code)
      if (session.cancelRequested || isFinal || delayMs === undefined) throw failure
      engine.log(session, 'startRetryScheduled', { attempt: attempt + 1, delayMs, code })
      // The old records are ended while the routes still carry their ids and the clients are not
      // yet closed.
      await endBegunRecords(session)
      closeClients(session)
      // One id for all routes, so that the new records of this attempt belong together.
      const twinRecordId = randomUUID()
      for (const route of Object.values(session.routes))
        Object.assign(route, { twinRecordId, recordId: undefined })
      await waitWhile(() => !session.cancelRequested, delayMs)
      // A cancel during the wait ends the start here, before new clients are created.
      if (session.cancelRequested) throw cancelled()
      createClients(engine, session, protocol)
    }
  }
}

/** The meeting that a session has waited for begins. */
export function activateWaitingSession(engine: Engine, session: Session) {
  engine.react(async () => {
    // Asked inside the callback, so it judges the state at the time this runs. The status
    // 'starting' below makes a second run stop here.
    const isWaiting = engine.isCurrent(session) && engine.snapshot.status === 'waitingForMeeting'
    if (!isWaiting || session.cancelRequested || session.activationStarted) return
    engine.setStatus('starting')
    try {
      await activateSession(engine, session, protocolOf(session))
    } catch (failure) {
      await failStart(engine, failure, {
        context: session,
        event: 'waitingSessionActivationFailed',
      })
    }
  })
}

/** Leaves nothing of a start behind but the reason of its failure. */
export async function failStart(
  engine: Engine,
  failure: unknown,
  { context, event }: { context: Parameters<Engine['log']>[0]; event: string },
) {
  // Turned into its final form before the cleaning up, which has its own waits.
  const error = normalizeError(failure)
  engine.log(context, event, { ...error })
  const { session } = engine
  if (session) {
    await endBegunRecords(session)
    await cleanUp(engine)
  }
  // The snapshot is emptied before the error is raised, and the status goes out last, after both.
  engine.resetSnapshot()
  engine.raise(error)
  engine.emitStatus()
  // The failure is returned, not thrown. activateWaitingSession has nobody to hand it to and drops
  // it.
  return engine.failure(error)
}
