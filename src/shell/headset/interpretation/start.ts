/** The beginning of a session: the headset must be there, complete and free. */
import { randomUUID } from 'node:crypto'
import type {
  AiSimulCommandResult,
  AiSimulError,
  AiSimulStartOptions,
  HeadsetDeviceInfo,
  HeadsetSnapshot,
} from '../../bridge/contract'
import type { HeadsetCommandDiagnostic } from '../headset-command-queue'
import { activateSession, failStart } from './activation'
import { isEarbudConnected } from './device-availability'
import type { DiagnosticContext } from './diagnostics-log'
import type { Engine } from './engine'
import { handleHeadsetEvent, IN_MEETING } from './headset-events'
import { summarizeDeviceInfo, summarizeEvent, summarizeHeadsetSnapshot } from './headset-summary'
import { DOMAIN_PROTOCOL_MAP, getAiSimulProtocolConfig, recordTitle } from './protocol'
import { handleFatalError, startAutomaticReconnect } from './reconnect'
import { type RouteFailures, Session, type SessionSetting } from './session'
import { recoverableError } from './session-error'
import { LEASE_OWNER } from './session-headset'

/** To be called from within a step of the chain. */
export async function startSession(
  engine: Engine,
  options: AiSimulStartOptions,
): Promise<AiSimulCommandResult> {
  // Tested before a new diagnostics file is begun, so a second start during a session is refused
  // without cutting that session's log in two.
  if (engine.snapshot.status !== 'idle') return engine.invalidState('start')
  engine.options.diagnostics.startNewFile()
  // Stands in for the session in the log until there is one. createSession hands the same object
  // on, so the lines before and after share one service session id.
  const context: DiagnosticContext = {
    serviceSessionId: randomUUID(),
    createdAt: performance.now(),
  }
  const { sourceLang, targetLang, domain, durationLimitMs, listening, voice, greeting } = options
  engine.log(context, 'sessionStartRequested', {
    ...engine.options.application,
    sourceLang,
    targetLang,
    domain,
    durationLimitMs,
    listening,
    roleReplicationEnabled: voice.roleReplicationEnabled,
    greetingEnabled: greeting.enabled,
  })
  // Nothing of the engine has been reset yet: a refused request leaves the snapshot and the
  // transcripts as they were, and the status idle.
  const error = findMistake(options)
  if (error) {
    engine.log(context, 'sessionStartRejected', { ...error })
    return engine.failure(error)
  }

  engine.transcripts.reset()
  engine.publisher.reset()
  // The clone keeps later changes to the caller's options out of the snapshot.
  engine.resetSnapshot({ status: 'starting', listening: structuredClone(listening) })
  engine.emitStatus()
  // Must be raised before createSession, which gives the new number to the session.
  engine.generation += 1
  // Begun before the first command to the headset, so that the inspection is logged as well.
  const endPreflight = subscribePreflight(engine, context)
  try {
    // Inspection and protocol choice come before the lease: a headset that is missing, incomplete
    // or unnamed fails the start with no lease taken.
    const headset = await inspectHeadset(engine, context)
    const protocol = getAiSimulProtocolConfig(headset.caseSerialNumber)
    engine.headset.acquireSessionLease(LEASE_OWNER)
    const session = createSession(engine, context, options, headset)
    // The session has subscribed by now. Nothing is awaited between the two, so no event that
    // comes later is lost or logged twice.
    endPreflight()
    // Read only after the session has begun to listen, so a meeting that begins during the reading
    // is also told by an event.
    await enterMeeting(engine, session)
    if (session.meetingConnected) await activateSession(engine, session, protocol)
    else engine.setStatus('waitingForMeeting')
    // Waiting for a meeting counts as a successful start too.
    return engine.success()
  } catch (failure) {
    // Runs a second time when the failure came after the session was made, so ending a
    // subscription twice must do no harm.
    endPreflight()
    return failStart(engine, failure, {
      context: engine.session ?? context,
      event: 'sessionStartFailed',
    })
  }
}

/**
 * Answers the first mistake only, in the order of the tests, or undefined when the options can be
 * used.
 */
function findMistake(options: AiSimulStartOptions): AiSimulError | undefined {
  const { sourceLang, targetLang, login, durationLimitMs, domain } = options
  // An empty language is refused like a missing one, and so is a pair such as 'en' and 'en'.
  if (!sourceLang || !targetLang || sourceLang === targetLang)
    return recoverableError('invalidArgument', 'A valid language pair is required')
  if (!login.uid || !login.session) return recoverableError('unauthorized', 'Login is required')
  // Both tests are needed: Infinity is above 0 but not finite, while 0 and -1 are finite but not
  // above 0. NaN fails either.
  if (!(Number.isFinite(durationLimitMs) && durationLimitMs > 0))
    return recoverableError('invalidArgument', 'A valid duration limit is required')
  // createRoutes relies on this when it reads the map without testing for undefined.
  if (!DOMAIN_PROTOCOL_MAP.has(domain))
    return recoverableError('invalidArgument', 'Unsupported translation domain')
  return undefined
}

const logCommand = (
  engine: Engine,
  context: DiagnosticContext,
  diagnostic: HeadsetCommandDiagnostic,
) => engine.log(context, 'headsetCommand', { ...diagnostic }, diagnostic.phase === 'failed')

/**
 * Only logs; nothing here acts on an event, and sound isn't subscribed to. The function it returns
 * ends both subscriptions together.
 */
function subscribePreflight(engine: Engine, context: DiagnosticContext) {
  const ends = [
    engine.headset.subscribeEvent(event =>
      engine.log(context, 'headsetEvent', { ...summarizeEvent(event), phase: 'preflight' }, false),
    ),
    engine.headset.subscribeDiagnostic(diagnostic => logCommand(engine, context, diagnostic)),
  ]
  return () => {
    for (const end of ends) end()
  }
}

/** Names the headset that the session will have, or fails with what is wrong with it. */
async function inspectHeadset(engine: Engine, context: DiagnosticContext) {
  const { headset } = engine
  const capabilities = await headset.getCapabilities()
  engine.log(context, 'headsetCapabilitiesRead', { ...capabilities })
  const snapshot = await headset.getSnapshot()
  engine.log(context, 'headsetSnapshotRead', summarizeHeadsetSnapshot(snapshot))
  // Asked before the identity and the device info, so that a headset that is away is reported as
  // just that.
  if (snapshot.connectionState !== 'connected') throw new Error('Headset is not connected')
  const deviceId = snapshot.connectedDevice?.deviceId
  if (!deviceId) throw new Error('Connected headset identity is unavailable')
  const info = await readDeviceInfo(engine, snapshot)
  engine.log(context, 'headsetDeviceInfoRead', summarizeDeviceInfo(info))
  if (!isEarbudConnected(info.leftState) || !isEarbudConnected(info.rightState))
    throw new Error('Both earbuds must be connected')
  // A serial number of blanks only becomes '' here and counts as missing. The trimmed one chooses
  // the protocol.
  const caseSerialNumber = info.caseSerialNumber?.trim()
  if (!caseSerialNumber) throw new Error('Headset charging case serial number is unavailable')
  return { deviceId, caseSerialNumber }
}

/**
 * The snapshot's info is good enough if it has a serial number that isn't blank; otherwise the
 * headset is asked. The earbud states are then taken from the same answer.
 */
const readDeviceInfo = async (
  { headset }: Engine,
  { deviceInfo }: HeadsetSnapshot,
): Promise<HeadsetDeviceInfo> =>
  deviceInfo?.caseSerialNumber?.trim() ? deviceInfo : headset.getDeviceInfo()

/** From here on the session hears the headset. */
function createSession(
  engine: Engine,
  context: DiagnosticContext,
  options: AiSimulStartOptions,
  headset: { deviceId: string; caseSerialNumber: string },
) {
  // Both handlers get the session as an argument, since this object has to exist before the
  // session does.
  const failures: RouteFailures = {
    onFatalError: (session, side, error) => handleFatalError(engine, session, side, error),
    onUnexpectedClose: session => startAutomaticReconnect(engine, session, 'networkError'),
  }
  const session = new Session(engine, engine.generation, {
    context,
    options,
    ...headset,
    recorderSessionId: randomUUID(),
    routes: createRoutes(options),
    failures,
  })
  // From here on failStart is given the session instead of the bare context.
  engine.session = session
  const ends = [
    engine.headset.subscribeEvent(event => handleHeadsetEvent(engine, session, event)),
    engine.headset.subscribeData(frame => session.uplink.take(frame)),
    engine.headset.subscribeDiagnostic(diagnostic => logCommand(engine, session, diagnostic)),
  ]
  // Kept on the session, so that whoever ends it can also end its three subscriptions.
  session.unsubscribe = () => {
    for (const end of ends) end()
  }
  return session
}

/** The local route speaks the user's language, the remote one the other party's. */
function createRoutes(options: AiSimulStartOptions): SessionSetting['routes'] {
  const { sourceLang, targetLang, voice } = options
  // Made once for both routes, so they carry the same twinRecordId and the same title. The login
  // is copied, not shared with the caller's options.
  const common = {
    domainCode: DOMAIN_PROTOCOL_MAP.get(options.domain)!,
    roleReplicationEnabled: voice.roleReplicationEnabled,
    twinRecordId: randomUUID(),
    recordTitle: recordTitle(),
    login: { ...options.login },
  }
  // The languages are crossed: with sourceLang 'zh' and targetLang 'en', local goes from 'en' to
  // 'zh' and remote from 'zh' to 'en'. Each voice follows the language its route translates into.
  // The fields written after the spreads win over any of the same name in them.
  return {
    local: {
      ...common,
      ...voice.sourceLanguage,
      side: 'local',
      assistant: false,
      sourceLang: targetLang,
      targetLang: sourceLang,
    },
    remote: {
      ...common,
      ...voice.targetLanguage,
      side: 'remote',
      assistant: true,
      sourceLang,
      targetLang,
    },
  }
}

/**
 * Only notes whether there is a meeting; startSession decides from it between activating and
 * waiting.
 */
async function enterMeeting(engine: Engine, session: Session) {
  const { state, type } = await engine.headset.getWorkState()
  session.meetingConnected = state === IN_MEETING
  const { meetingConnected } = session
  engine.log(session, 'headsetWorkStateRead', { state, type, meetingConnected })
}
