/** The headset and its recorder, as a session finds them when it goes on. */
import { randomUUID } from 'node:crypto'
import { serializeHeadsetError } from '@/common/headset-error'
import { retryDelay } from '../../../waiting'
import { isReady } from '../device-availability'
import { summarizeHeadsetSnapshot } from '../diagnostics/headset-summary'
import { maskIdentifier } from '../diagnostics/mask-identifier'
import { LEASE_OWNER } from '../engine'
import type { Session } from '../session'
import { normalizeError } from '../session-error'
import { COMPRESSION_RATIO } from '../sound/session-uplink'

/** Never fails: of a headset that can't be asked holds what its events have told. */
export async function refreshDeviceAvailability(session: Session) {
  const { device, headset } = session
  try {
    const snapshot = await headset.getSnapshot()
    const isConnected = isReady(snapshot, session.originalDeviceId)
    const info = snapshot.deviceInfo ?? (isConnected ? await headset.getDeviceInfo() : undefined)
    device.update(isConnected, info)
    const details = { ...summarizeHeadsetSnapshot(snapshot), ...device.earbuds }
    session.log('deviceAvailabilityRefreshed', details)
  } catch (failure) {
    const { code, message } = normalizeError(failure)
    session.log('deviceAvailabilityRefreshFailed', { code, message })
  }
}

export async function startRecorder(session: Session) {
  const options = { ...session.recorder, compressionRatio: COMPRESSION_RATIO }
  await session.headset.startRecorder(options, LEASE_OWNER)
  session.recorderTime.start()
}

/** Lets the headset record again, in the same recorder session where it still has that. */
export async function restoreRecorder(session: Session) {
  const { headset } = session
  await refreshDeviceAvailability(session)
  if (!session.device.isAvailable) throw new Error('Both earbuds must be connected')
  const { activeSessionId, recorderState } = await headset.getSnapshot()
  const isOurs = activeSessionId === session.recorderSessionId
  if (isOurs && ['paused', 'readyToResume', 'interrupted'].includes(recorderState)) {
    try {
      await headset.resumeRecorder(session.recorderProgress, LEASE_OWNER)
    } catch (failure) {
      await logRecorderFailure(session, 'resumeRecorder', failure)
      throw failure
    }
  } else if (!isOurs || recorderState !== 'recording') {
    if (activeSessionId && recorderState !== 'idle')
      throw new Error('Another headset recorder session is active')
    session.recorderSessionId = randomUUID()
    return startRecorder(session)
  }
  session.recorderTime.start()
}

/** Closes the microphones of a session that doesn't go on, if need be with another try. */
export async function silenceRecorder(session: Session) {
  session.recorderTime.stop()
  try {
    await session.headset.pauseRecorder(session.recorderProgress, LEASE_OWNER)
  } catch {
    silenceLater(session)
  }
}

/** A paused session must not listen: its recorder is paused again until the headset obeys. */
export function silenceLater(session: Session, retries = 0) {
  const { engine, headset } = session
  const silence = async () => {
    if (engine.snapshot.status !== 'paused') return
    try {
      const { activeSessionId, recorderState } = await headset.getSnapshot()
      if (activeSessionId === session.recorderSessionId && recorderState === 'recording')
        await headset.pauseRecorder(session.recorderProgress, LEASE_OWNER)
    } catch {
      silenceLater(session, retries + 1)
    }
  }
  clearTimeout(session.silenceTimer)
  session.silenceTimer = setTimeout(() => session.react(silence), retryDelay(retries))
}

/** Notes what the headset itself says beside a command that it has refused, and answers its recorder's state. */
export async function logRecorderFailure(session: Session, operation: string, failure: unknown) {
  const expectedSessionId = maskIdentifier(session.recorderSessionId)
  const error = serializeHeadsetError(failure, operation)
  const state = await session.headset.getSnapshot().then(
    snapshot => ({ sdkSnapshot: summarizeHeadsetSnapshot(snapshot) }),
    reason => ({ snapshotReadError: serializeHeadsetError(reason, 'getSnapshot') }),
  )
  const details = { operation, expectedSessionId, error, ...state }
  session.log('headsetRecorderCommandFailed', details)
  return 'sdkSnapshot' in state ? state.sdkSnapshot.recorderState : undefined
}
