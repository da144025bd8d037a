/** The end of a session: its records are completed, and the headset is given back whatever happens. */
import type {
  AiSimulCommandResult,
  AiSimulEndReason,
  AiSimulSessionEvent,
} from '../../bridge/contract'
import { closeClients, createClients, finishClients, recordIds } from './connections'
import type { Engine } from './engine'
import { SIDES } from './protocol'
import type { Session } from './session'
import { normalizeError } from './session-error'
import { LEASE_OWNER } from './session-headset'
import { waitAtMost } from './time-limit'

/** From the start of a stop until the headset is free. */
const STOP_DEADLINE_MS = 10_000
/** The speech that still plays may end, but the records matter more. */
const PLAYERS_LIMIT_MS = 3000

type HistorySaveStatus = Extract<AiSimulSessionEvent, { type: 'ended' }>['historySaveStatus']

const timeUntil = (deadline: number) => Math.max(0, deadline - performance.now())

/** Overtakes whatever the session is doing. A second stop shares the first. */
export function requestStop(engine: Engine, reason: AiSimulEndReason) {
  if (engine.stopping) return engine.stopping
  const { session } = engine
  if (session && !['idle', 'stopping'].includes(engine.snapshot.status)) {
    session.cancelRequested = true
    session.greeting?.cancel()
    // A silent service would hold up the stop for as long as a connection may take.
    for (const client of Object.values(session.clients)) client.cancelConnect()
  }
  const stopping = engine
    .enqueue(() => stopSession(engine, reason))
    .finally(() => {
      if (engine.stopping === stopping) engine.stopping = undefined
    })
  engine.stopping = stopping
  return stopping
}

/** A failure that the session can't survive, though another one may go well. */
export async function failSession(engine: Engine, failure: unknown) {
  const { session } = engine
  const error = { ...normalizeError(failure), recoverable: false }
  if (session) engine.log(session, 'fatalError', { ...error })
  engine.raise(error)
  if (session) await stopSession(engine, 'fatalError')
  else engine.setStatus('idle')
  return engine.failure(error)
}

/** To be called from within a step of the chain. */
export async function stopSession(
  engine: Engine,
  reason: AiSimulEndReason,
): Promise<AiSimulCommandResult> {
  const { session, snapshot } = engine
  if (!session) return snapshot.status === 'idle' ? engine.success() : engine.invalidState('stop')
  engine.log(session, 'stopRequested', { reason, status: snapshot.status })
  engine.setStatus('stopping', snapshot.pauseCause)
  const deadline = performance.now() + STOP_DEADLINE_MS
  session.cancelRequested = true
  session.greeting?.cancel()
  engine.closeGates(session)
  await waitAtMost(PLAYERS_LIMIT_MS, stopPlayers(engine, session))

  const historySaveStatus = await saveRecords(engine, session, deadline)
  const ids = recordIds(session)
  const { twinRecordId, sdkDroppedFrames } = session
  await cleanUp(engine, deadline)
  engine.log(session, 'sessionEnded', {
    reason,
    historySaveStatus,
    recordSides: Object.keys(ids),
    translationElapsedMs: Math.round(session.translationTime.elapsed),
    recorderElapsedMs: Math.round(session.recorderTime.elapsed),
    sdkDroppedFrames,
  })
  engine.resetSnapshot()
  engine.emit({ type: 'ended', reason, twinRecordId, recordIds: ids, historySaveStatus })
  engine.emitStatus()
  return engine.success()
}

async function stopPlayers(engine: Engine, session: Session) {
  await session.playback.stopAll().catch(failure => {
    engine.log(session, 'stopPlayerFailed', { code: normalizeError(failure).code })
  })
}

async function saveRecords(engine: Engine, session: Session, deadline: number) {
  const hasRecord = Object.keys(recordIds(session)).length > 0
  let status: HistorySaveStatus = hasRecord ? 'partial' : 'not-requested'
  const save = async () => {
    try {
      status = await finishRecords(engine, session, hasRecord, deadline)
    } catch (failure) {
      const { code, message } = normalizeError(failure)
      engine.log(session, 'historySaveFailed', { code, message })
    }
  }
  await waitAtMost(timeUntil(deadline), save())
  return status
}

async function finishRecords(
  engine: Engine,
  session: Session,
  hasRecord: boolean,
  deadline: number,
): Promise<HistorySaveStatus> {
  if (Object.keys(session.clients).length === 0) {
    if (!hasRecord) return 'not-requested'
    // A pause has closed the connections; the end of the records is told on new ones.
    createClients(engine, session)
  }
  const { completed, failure } = await finishClients(session, true)
  await waitAtMost(PLAYERS_LIMIT_MS, session.playback.drain())
  await session.playback.waitForFormalPlayback(deadline)
  if (failure) throw failure
  return completed === SIDES.length && session.failedSides.size === 0 ? 'complete' : 'partial'
}

/** Gives back all that a session holds, by the deadline also without the headset's word. */
export async function cleanUp(engine: Engine, deadline = performance.now() + STOP_DEADLINE_MS) {
  const { session, headset } = engine
  if (!session) return
  engine.publisher.reset()
  session.mediaGateOpen = false
  session.speechGateOpen = false
  clearInterval(session.durationTimer)
  clearTimeout(session.noContentTimer)
  clearTimeout(session.silenceTimer)
  session.greeting?.cancel()
  session.playback.clear()
  closeClients(session)

  const work: Promise<unknown>[] = [session.playback.stopAll()]
  if (session.activationStarted)
    work.push(headset.stopRecorder(session.recorderSessionId, LEASE_OWNER))
  await waitAtMost(timeUntil(deadline), Promise.allSettled(work))
  session.unsubscribe()
  headset.releaseSessionLease(LEASE_OWNER)
  engine.session = undefined
  engine.generation += 1
}
