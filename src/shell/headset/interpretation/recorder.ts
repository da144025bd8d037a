/** The headset and its recorder, as a session finds them when it goes on. */
import { randomUUID } from 'node:crypto'
import { serializeHeadsetError } from '@/common/headset-error'
import { retryDelay } from '../unstopped-recorder'
import { isReady } from './device-availability'
import type { Engine } from './engine'
import { summarizeHeadsetSnapshot } from './headset-summary'
import { maskIdentifier } from './mask-identifier'
import type { Session } from './session'
import { normalizeError } from './session-error'
import { LEASE_OWNER } from './session-headset'
import { COMPRESSION_RATIO } from './session-uplink'

/** Never fails: of a headset that can't be asked holds what its events have told. */
export async function refreshDeviceAvailability(engine: Engine, session: Session) {
  const { device } = session
  try {
    const snapshot = await engine.headset.getSnapshot()
    const isConnected = isReady(snapshot, session.originalDeviceId)
    const info =
      snapshot.deviceInfo ?? (isConnected ? await engine.headset.getDeviceInfo() : undefined)
    device.update(isConnected, info)
    const details = { ...summarizeHeadsetSnapshot(snapshot), ...device.earbuds }
    engine.log(session, 'deviceAvailabilityRefreshed', details, false)
  } catch (failure) {
    const { code, message } = normalizeError(failure)
    engine.log(session, 'deviceAvailabilityRefreshFailed', { code, message })
  }
}

export async function startRecorder({ headset }: Engine, session: Session) {
  const options = { ...session.recorder, compressionRatio: COMPRESSION_RATIO }
  await headset.startRecorder(options, LEASE_OWNER)
  session.recorderTime.start()
}

/** Lets the headset record again, in the same recorder session where it still has that. */
export async function restoreRecorder(engine: Engine, session: Session) {
  await refreshDeviceAvailability(engine, session)
  if (!session.device.isAvailable) throw new Error('Both earbuds must be connected')
  const { activeSessionId, recorderState } = await engine.headset.getSnapshot()
  const isOurs = activeSessionId === session.recorderSessionId
  if (isOurs && ['paused', 'readyToResume', 'interrupted'].includes(recorderState)) {
    try {
      await engine.headset.resumeRecorder(session.recorderProgress, LEASE_OWNER)
    } catch (failure) {
      await logRecorderFailure(engine, session, 'resumeRecorder', failure)
      throw failure
    }
  } else if (!isOurs || recorderState !== 'recording') {
    if (activeSessionId && recorderState !== 'idle')
      throw new Error('Another headset recorder session is active')
    session.recorderSessionId = randomUUID()
    return startRecorder(engine, session)
  }
  session.recorderTime.start()
}

/** Closes the microphones of a session that doesn't go on, if need be with another try. */
export async function silenceRecorder(engine: Engine, session: Session) {
  try {
    await engine.headset.pauseRecorder(session.recorderProgress, LEASE_OWNER)
  } catch {
    silenceLater(engine, session)
  }
}

/** A paused session must not listen: its recorder is paused again until the headset obeys. */
export function silenceLater(engine: Engine, session: Session, retries = 0) {
  const silence = async () => {
    if (!engine.isCurrent(session) || engine.snapshot.status !== 'paused') return
    try {
      const { activeSessionId, recorderState } = await engine.headset.getSnapshot()
      if (activeSessionId === session.recorderSessionId && recorderState === 'recording')
        await engine.headset.pauseRecorder(session.recorderProgress, LEASE_OWNER)
    } catch {
      silenceLater(engine, session, retries + 1)
    }
  }
  clearTimeout(session.silenceTimer)
  session.silenceTimer = setTimeout(() => engine.react(silence), retryDelay(retries))
}

/** Notes what the headset itself says beside a command that it has refused. */
export async function logRecorderFailure(
  engine: Engine,
  session: Session,
  operation: string,
  failure: unknown,
) {
  const expectedSessionId = maskIdentifier(session.recorderSessionId)
  const error = serializeHeadsetError(failure, operation)
  const state = await engine.headset.getSnapshot().then(
    snapshot => ({ sdkSnapshot: summarizeHeadsetSnapshot(snapshot) }),
    reason => ({ snapshotReadError: serializeHeadsetError(reason, 'getSnapshot') }),
  )
  const details = { operation, expectedSessionId, error, ...state }
  engine.log(session, 'headsetRecorderCommandFailed', details)
}
