/** Brings a session to life, once the headset is in a meeting. */
import { randomUUID } from 'node:crypto'
import { LOGON_FAILED } from '@/common/speech-cloud-frame'
import { until } from '../../../waiting'
import { maskIdentifier } from '../diagnostics/mask-identifier'
import type { Engine } from '../engine'
import type { Session } from '../session'
import { DURATION_LIMIT_REACHED, normalizeError } from '../session-error'
import { COMPRESSION_RATIO } from '../sound/session-uplink'
import { closeClients, connectClientPair, endBegunRecords } from './connections'
import { startGreeting } from './greeting'
import { startDurationCheck, startNoContentTimer } from './limits'
import { AUTO_RETRY_DELAYS_MS } from './reconnect'
import { startRecorder } from './recorder'
import { cleanUp } from './stop'

const cancelled = () => new Error('AI simul start was cancelled')

/**
 * A stop asked for before the first step ends this quietly. Later it throws, so that the caller's
 * failStart clears away what has been begun.
 */
export async function activateSession(session: Session) {
  if (session.cancelRequested) return
  // Until this is set, meetWorkState takes no notice of a meeting that ends.
  session.activationStarted = true
  const { engine, playback, options, meetingConnected } = session
  const { listening } = options
  const { endpoint } = session.protocol
  session.log('activationStarted', { meetingConnected, listening, endpoint })

  await startRecorder(session)
  session.log('headsetRecorderStarted', {
    recorderSessionId: maskIdentifier(session.recorderSessionId),
    mode: session.recorder.mode,
    compressionRatio: COMPRESSION_RATIO,
  })
  await playback.applyListening(listening)
  session.log('headsetListeningApplied', { listening })

  await connectWithRetries(session)
  session.log('wsClientsConnected', { connectedSides: Object.keys(session.clients) })
  if (session.cancelRequested) throw cancelled()

  await playback.startRequired(listening)
  session.log('headsetPlayersReady', { startedSides: playback.startedSides })
  if (session.cancelRequested) throw cancelled()

  // Nothing is awaited after the last test for a stop, so none can slip in between the opening of
  // the gate and the greeting. The greeting needs a running session, hence its place after the
  // status.
  session.openMediaGate()
  startDurationCheck(session)
  engine.setStatus('running')
  startNoContentTimer(session)
  startGreeting(session)
}

/** Every attempt begins new records, so that none is left with half a start. */
async function connectWithRetries(session: Session) {
  // The attempt is also the index of its delay: with two delays, the third failure finds undefined
  // and is thrown.
  for (let attempt = 0; ; attempt++) {
    try {
      return await connectClientPair(session)
    } catch (failure) {
      const { code } = normalizeError(failure)
      const delayMs = AUTO_RETRY_DELAYS_MS[attempt]
      // These two are never tried again, whatever delays are left.
      const isFinal = [LOGON_FAILED, DURATION_LIMIT_REACHED].includes(code)
      // Comes before the throw below, so that a stop is told as a cancellation and not as the
      // connection error it may have caused.
      if (session.cancelRequested) throw cancelled()
      if (isFinal || delayMs === undefined) throw failure
      session.log('startRetryScheduled', { attempt: attempt + 1, delayMs, code })
      // The order matters. The records are ended through the clients, which closeClients then
      // drops; and closeClients notes their ids once more, so recordIds can only be emptied after
      // it.
      await endBegunRecords(session)
      closeClients(session)
      session.twinRecordId = randomUUID()
      session.recordIds = {}
      // A stop cuts the delay short.
      await until(() => session.cancelRequested, delayMs)
      if (session.cancelRequested) throw cancelled()
    }
  }
}

/** The meeting that a session has waited for begins. */
export function activateWaitingSession(session: Session) {
  const { engine } = session
  session.react(async () => {
    // Tested anew because this step may have waited behind others that changed the status.
    if (engine.snapshot.status !== 'waitingForMeeting' || session.cancelRequested) return
    engine.setStatus('starting')
    try {
      await activateSession(session)
    } catch (failure) {
      await failStart(engine, 'waitingSessionActivationFailed', failure)
    }
  })
}

/** Leaves nothing of a start behind but the reason of its failure. */
export async function failStart(engine: Engine, event: string, failure: unknown) {
  const { log, session } = engine
  const error = normalizeError(failure)
  log?.write(event, { ...error })
  // There is no session if the start failed while the headset was inspected.
  if (session) {
    await endBegunRecords(session)
    await cleanUp(session)
  }
  // Reset first, so that the error raised next isn't wiped along with the old state.
  engine.resetSnapshot()
  engine.raise(error)
  engine.emitStatus()
  return engine.failure(error)
}
