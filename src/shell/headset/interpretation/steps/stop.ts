/** The end of a session: its records are completed, and the headset is given back whatever happens. */
import type {
  AiSimulCommandResult,
  AiSimulEndReason,
  AiSimulSessionEvent,
} from '../../../bridge/contract'
import { waitAtMost } from '../../../waiting'
import { type Engine, LEASE_OWNER } from '../engine'
import { SIDES } from '../route/protocol'
import type { Session } from '../session'
import { normalizeError } from '../session-error'
import { closeClients, createClients, finishClients, readRecordIds } from './connections'

/** From the start of a stop until the headset is free. */
const STOP_DEADLINE_MS = 10_000
/** The headset may take its time to fall silent, but the records matter more. */
const PLAYERS_LIMIT_MS = 3000

type HistorySaveStatus = Extract<AiSimulSessionEvent, { type: 'ended' }>['historySaveStatus']

const timeUntil = (deadline: number) => deadline - performance.now()

/** Overtakes whatever the session is doing. A second stop shares the first. */
export function requestStop(engine: Engine, reason: AiSimulEndReason) {
  if (engine.stopping) return engine.stopping
  const { session } = engine
  if (session && !session.cancelRequested) {
    session.cancelRequested = true
    session.greeting?.cancel()
    // A silent service would hold up the stop for as long as a connection or its end may take.
    for (const client of Object.values(session.clients)) client.cancel()
  }
  const stopping = engine
    .enqueue(() => (engine.session ? stopSession(engine.session, reason) : engine.success()))
    .finally(() => {
      if (engine.stopping === stopping) engine.stopping = undefined
    })
  engine.stopping = stopping
  return stopping
}

/** A failure that the session can't survive, though another one may go well. */
export async function failSession(session: Session, failure: unknown) {
  const { engine } = session
  const error = { ...normalizeError(failure), recoverable: false }
  session.log('fatalError', { ...error })
  engine.raise(error)
  await stopSession(session, 'fatalError')
  return engine.failure(error)
}

/** To be called from within a step of the chain. */
export async function stopSession(
  session: Session,
  reason: AiSimulEndReason,
): Promise<AiSimulCommandResult> {
  const { engine } = session
  const { status, pauseCause } = engine.snapshot
  session.log('stopRequested', { reason, status })
  engine.setStatus('stopping', pauseCause)
  const deadline = performance.now() + STOP_DEADLINE_MS
  session.cancelRequested = true
  session.greeting?.cancel()
  session.closeGates()
  const stopPlayers = session.playback.stopAll().catch(failure => {
    session.log('stopPlayerFailed', { code: normalizeError(failure).code })
  })
  await waitAtMost(PLAYERS_LIMIT_MS, stopPlayers)

  const historySaveStatus = await saveRecords(session, deadline)
  await cleanUp(session, deadline)
  const { twinRecordId, recordIds, sdkDroppedFrames } = session
  session.log('sessionEnded', {
    reason,
    historySaveStatus,
    recordSides: Object.keys(recordIds),
    translationElapsedMs: Math.round(session.translationTime.elapsed),
    recorderElapsedMs: Math.round(session.recorderTime.elapsed),
    sdkDroppedFrames,
  })
  engine.resetSnapshot()
  engine.emit({ type: 'ended', reason, twinRecordId, recordIds, historySaveStatus })
  engine.emitStatus()
  return engine.success()
}

async function saveRecords(session: Session, deadline: number) {
  const hasRecord = Object.keys(readRecordIds(session)).length > 0
  let status: HistorySaveStatus = hasRecord ? 'partial' : 'not-requested'
  const save = async () => {
    // A pause has closed the connections; the end of the records is told on new ones.
    if (hasRecord && Object.keys(session.clients).length === 0) createClients(session)
    const { completed, failure } = await finishClients(session, true)
    if (completed === SIDES.length && !session.hasFailedRoute) status = 'complete'
    if (failure) {
      const { code, message } = normalizeError(failure)
      session.log('historySaveFailed', { code, message })
    }
  }
  await waitAtMost(timeUntil(deadline), save())
  return status
}

/** Gives back all that a session holds, by the deadline also without the headset's word. */
export async function cleanUp(session: Session, deadline = performance.now() + STOP_DEADLINE_MS) {
  const { engine, headset } = session
  clearInterval(session.durationTimer)
  clearTimeout(session.noContentTimer)
  clearTimeout(session.silenceTimer)
  session.greeting?.cancel()
  closeClients(session)

  const work: Promise<unknown>[] = [session.playback.stopAll()]
  if (session.activationStarted)
    work.push(headset.stopRecorder(session.recorderSessionId, LEASE_OWNER))
  await waitAtMost(timeUntil(deadline), Promise.allSettled(work))
  headset.releaseSessionLease(LEASE_OWNER)
  engine.session = undefined
}
