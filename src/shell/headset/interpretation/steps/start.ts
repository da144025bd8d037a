/** The beginning of a session: the headset must be there, complete and free. */
import { isEarbudConnected } from '@/common/earbud'
import type {
  AiSimulCommandResult,
  AiSimulError,
  AiSimulStartOptions,
} from '../../../bridge/contract'
import { DiagnosticsLog } from '../diagnostics/diagnostics-log'
import { summarizeDeviceInfo, summarizeHeadsetSnapshot } from '../diagnostics/headset-summary'
import { type Engine, LEASE_OWNER } from '../engine'
import { DOMAIN_PROTOCOL_MAP, getAiSimulProtocolConfig } from '../route/protocol'
import { Session } from '../session'
import { recoverableError } from '../session-error'
import { activateSession, failStart } from './activation'
import { IN_MEETING } from './headset-events'
import { handleFatalError, startAutomaticReconnect } from './reconnect'

/** To be called from within a step of the chain. */
export async function startSession(
  engine: Engine,
  options: AiSimulStartOptions,
): Promise<AiSimulCommandResult> {
  // One engine holds one session, so a start during any other status, a pause included, is refused
  // before anything is logged or changed.
  if (engine.snapshot.status !== 'idle') return engine.invalidState('start')
  // Made before the options are checked, so that a rejected start is recorded too; the engine
  // takes it over once they have passed.
  const log = new DiagnosticsLog(engine.options.createLogFile)
  const { sourceLang, targetLang, domain, durationLimitMs, listening, voice, greeting } = options
  // The fields are picked one by one: login stays out of the log, and of voice and greeting just a
  // flag each is written.
  log.write('sessionStartRequested', {
    ...engine.options.application,
    sourceLang,
    targetLang,
    domain,
    durationLimitMs,
    listening,
    roleReplicationEnabled: voice.roleReplicationEnabled,
    greetingEnabled: greeting.enabled,
  })
  // Checked while the status is still 'idle', so a rejected start needs no cleaning up and another
  // can follow at once.
  const error = findMistake(options)
  if (error) {
    log.write('sessionStartRejected', { ...error })
    return engine.failure(error)
  }

  engine.resetSnapshot({ status: 'starting', listening })
  engine.log = log
  engine.emitStatus()
  try {
    // The headset is looked at before the lease is taken: one that is incomplete or not connected
    // fails without having been claimed.
    const { deviceId, caseSerialNumber } = await inspectHeadset(engine, log)
    const protocol = getAiSimulProtocolConfig(caseSerialNumber)
    engine.headset.acquireSessionLease(LEASE_OWNER)
    // The session gets its failure handlers here: a fatal error of a route may end it or reconnect
    // it, an unexpected close leads to a reconnect.
    const session = new Session(engine, log, options, deviceId, protocol, {
      onFatalError: handleFatalError,
      onUnexpectedClose: startAutomaticReconnect,
    })
    // From here on requestStop finds the session and can cancel its connections; before, a stop
    // could only be queued.
    engine.session = session
    // A stop that came while the headset was looked at found no session to tell.
    session.cancelRequested = engine.stopping !== undefined
    await lookForMeeting(session)
    // Without a meeting the start still succeeds. The session then holds the lease and waits, and
    // is not activated here.
    if (session.meetingConnected) await activateSession(session)
    else engine.setStatus('waitingForMeeting')
    return engine.success()
  } catch (failure) {
    // Everything that throws after the status became 'starting' ends here, whether or not there is
    // a session yet.
    return failStart(engine, 'sessionStartFailed', failure)
  }
}

/**
 * Answers the first mistake found, in a fixed order: with equal languages and no login, the user
 * hears of the languages.
 */
function findMistake(options: AiSimulStartOptions): AiSimulError | undefined {
  const { sourceLang, targetLang, login, durationLimitMs, domain } = options
  if (!sourceLang || !targetLang || sourceLang === targetLang)
    return recoverableError('invalidArgument', 'A valid language pair is required')
  if (!login.uid || !login.session) return recoverableError('unauthorized', 'Login is required')
  // Number.isFinite also turns down NaN and Infinity. Against either of them the check 'elapsed >=
  // durationLimitMs' would stay false and the session would have no end; with 0 it would be over
  // at the first check.
  if (!(Number.isFinite(durationLimitMs) && durationLimitMs > 0))
    return recoverableError('invalidArgument', 'A valid duration limit is required')
  // Turned down here, before the headset is touched, since a route has no protocol for a domain
  // that the map lacks.
  if (!DOMAIN_PROTOCOL_MAP.has(domain))
    return recoverableError('invalidArgument', 'Unsupported translation domain')
  return undefined
}

/** Names the headset that the session will have, or fails with what is wrong with it. */
async function inspectHeadset({ headset }: Engine, log: DiagnosticsLog) {
  const capabilities = await headset.getCapabilities()
  log.write('headsetCapabilitiesRead', { ...capabilities })
  const snapshot = await headset.getSnapshot()
  log.write('headsetSnapshotRead', summarizeHeadsetSnapshot(snapshot))
  if (snapshot.connectionState !== 'connected') throw new Error('Headset is not connected')
  // Kept as the session's original device, against which refreshDeviceAvailability later compares
  // the headset.
  const deviceId = snapshot.connectedDevice?.deviceId
  if (!deviceId) throw new Error('Connected headset identity is unavailable')
  const known = snapshot.deviceInfo
  // The info in the snapshot will do if it names a serial number. One that is missing or blank,
  // such as '  ', trims to nothing, and the headset is asked directly.
  const info = known?.caseSerialNumber?.trim() ? known : await headset.getDeviceInfo()
  log.write('headsetDeviceInfoRead', summarizeDeviceInfo(info))
  // Both sides are required, as restoreRecorder requires them again whenever the session goes on.
  if (!isEarbudConnected(info.leftState) || !isEarbudConnected(info.rightState))
    throw new Error('Both earbuds must be connected')
  // Trimmed and checked again because the info may have just been read; the protocol configuration
  // is chosen by this number.
  const caseSerialNumber = info.caseSerialNumber?.trim()
  if (!caseSerialNumber) throw new Error('Headset charging case serial number is unavailable')
  return { deviceId, caseSerialNumber }
}

/**
 * Sets the flag that decides between activating and waiting, and that resumeSession looks at
 * later. A failed read is not caught here and fails the start.
 */
async function lookForMeeting(session: Session) {
  const { state, type } = await session.headset.getWorkState()
  const meetingConnected = state === IN_MEETING
  session.meetingConnected = meetingConnected
  session.log('headsetWorkStateRead', { state, type, meetingConnected })
}
