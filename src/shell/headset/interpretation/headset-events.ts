/**
 * What a session makes of the headset's news. Sound stops at once where it must; everything slower
 * waits for its turn.
 */
import type {
  AiSimulPauseCause,
  HeadsetDeviceInfo,
  HeadsetEvent,
  HeadsetWorkState,
} from '../../bridge/contract'
import { activateWaitingSession } from './activation'
import { closeClients } from './connections'
import type { Engine } from './engine'
import { summarizeEvent } from './headset-summary'
import { pauseHeadset, pauseSession } from './pause'
import { refreshDeviceAvailability, silenceLater } from './recorder'
import { resumeSession } from './resume'
import type { Session } from './session'
import { normalizeError, recoverableError } from './session-error'
import { sideOfPlayer } from './session-playback'
import { failSession, requestStop } from './stop'

/** The headset's word for a meeting or call in progress. */
export const IN_MEETING = 4

export function handleHeadsetEvent(engine: Engine, session: Session, event: HeadsetEvent) {
  engine.log(session, 'headsetEvent', summarizeEvent(event), false)
  switch (event.event) {
    case 'workStateChanged':
      return meetWorkState(engine, session, event.payload)
    case 'recorderStateChanged': {
      const { sessionId, state } = event.payload
      if (sessionId !== session.recorderSessionId) return
      if (state === 'interrupted') meetInterruption(engine, session)
      // The headset may obey a resume after it was given up.
      if (state === 'recording') silenceLater(engine, session)
      return
    }
    case 'error':
      return meetError(engine, session, event.payload)
    case 'droppedFrames': {
      session.sdkDroppedFrames = Math.max(session.sdkDroppedFrames, event.payload.total)
      return engine.log(session, 'sdkDroppedFrames', { total: session.sdkDroppedFrames })
    }
    case 'deviceDisconnected':
      return loseDevice(engine, session)
    case 'connectionStateChanged':
      if (event.payload !== 'connected') return loseDevice(engine, session)
      return meetDeviceAgain(engine, session)
    case 'bluetoothStateChanged':
      if (event.payload !== 'poweredOn') loseDevice(engine, session)
      return
    case 'deviceConnected':
      return meetDeviceAgain(engine, session)
    case 'playerFinished': {
      const side = sideOfPlayer(event.payload.audioType)
      if (side && event.payload.sessionId === session.recorderSessionId)
        session.playback.meetFinished(side)
      return
    }
    case 'deviceInfoChanged': {
      const { leftState, rightState } = event.payload
      if (leftState !== undefined || rightState !== undefined)
        return applyEarConnectionState(engine, session, event.payload)
      engine.react(() => refreshEarConnectionState(engine, session))
    }
  }
}

function meetWorkState(engine: Engine, session: Session, { state }: HeadsetWorkState) {
  session.meetingConnected = state === IN_MEETING
  const { status } = engine.snapshot
  if (session.meetingConnected) {
    if (status === 'waitingForMeeting') {
      activateWaitingSession(engine, session)
      return pauseIfIncomplete(engine, session)
    }
    if (!session.activationStarted) return
    return engine.react(async () => {
      const { status, pauseCause } = engine.snapshot
      const hasWaited = status === 'paused' && pauseCause === 'meetingDisconnected'
      if (engine.isCurrent(session) && session.meetingConnected && hasWaited)
        await resumeSession(engine)
    })
  }
  if (!session.activationStarted) return
  if (status === 'running') return void requestStop(engine, 'meetingDisconnected')
  // A meeting that ends while the session is being brought to life must not leave it running alone.
  if (!['starting', 'resuming', 'reconnecting'].includes(status)) return
  engine.react(() => {
    if (engine.isRunning(session) && !session.meetingConnected)
      void requestStop(engine, 'meetingDisconnected')
  })
}

function meetInterruption(engine: Engine, session: Session) {
  if (!engine.isRunning(session)) {
    // What is under way may end with a session that runs without its microphones.
    return engine.react(async () => {
      if (!engine.isRunning(session)) return
      const { recorderState } = await engine.headset.getSnapshot()
      if (recorderState === 'interrupted') meetInterruption(engine, session)
    })
  }
  engine.closeGates(session)
  engine.react(async () => {
    if (!engine.isCurrent(session)) return
    await refreshDeviceAvailability(engine, session)
    const cause = causeOfInterruption(session)
    const message = 'Headset recorder session was interrupted'
    // A lost headset or meeting is told by the pause.
    if (cause === 'networkError') engine.raise(recoverableError('recorderInterrupted', message))
    await pauseSession(engine, cause, true)
  })
}

function causeOfInterruption({ meetingConnected, device }: Session): AiSimulPauseCause {
  if (!meetingConnected) return 'meetingDisconnected'
  if (device.isConnected && device.missingEarbud) return 'singleEarDisconnected'
  return device.isAvailable ? 'networkError' : 'deviceDisconnected'
}

function meetError(engine: Engine, session: Session, payload: unknown) {
  const error = normalizeError(payload)
  engine.snapshot.lastError = error
  if (!error.recoverable) {
    return engine.react(async () => {
      if (engine.isCurrent(session)) await failSession(engine, payload)
    })
  }
  if (!engine.isRunning(session)) return
  engine.closeGates(session)
  engine.raise(error)
  engine.react(async () => {
    if (engine.isCurrent(session)) await pauseSession(engine, 'networkError')
  })
}

function loseDevice(engine: Engine, session: Session) {
  session.device.lose()
  closeGates(engine, session)
  engine.react(() => pauseForDevice(engine, session, 'deviceDisconnected'))
}

function closeGates(engine: Engine, session: Session) {
  if (session.mediaGateOpen) engine.closeMediaGate(session)
  engine.closeSpeechGate(session)
}

function meetDeviceAgain(engine: Engine, session: Session) {
  session.device.regain()
  engine.react(async () => {
    if (!engine.isCurrent(session)) return
    await refreshDeviceAvailability(engine, session)
    // A paused session says anew whether it can go on.
    engine.emitStatus()
    // Nobody could tell of a call that began or ended meanwhile.
    meetWorkState(engine, session, await engine.headset.getWorkState())
  })
}

async function pauseForDevice(
  engine: Engine,
  session: Session,
  cause: 'deviceDisconnected' | 'singleEarDisconnected',
) {
  if (!engine.isCurrent(session)) return
  const { status, pauseCause } = engine.snapshot
  if (status === 'running') await pauseSession(engine, cause)
  if (status === 'reconnecting') {
    // The reconnection that waits for its turn will find nothing to do, also for the headset.
    await pauseHeadset(engine, session, cause)
    closeClients(session)
    engine.setStatus('paused', cause)
  }
  if (status === 'paused') {
    // A session at its limit can't go on with the headset back either.
    const isKept = cause === 'singleEarDisconnected' || pauseCause === 'sessionDurationLimit'
    engine.setStatus('paused', isKept ? pauseCause : cause)
  }
}

async function refreshEarConnectionState(engine: Engine, session: Session) {
  const state = await engine.headset.getDeviceState().catch(() => undefined)
  if (state && engine.isCurrent(session)) applyEarConnectionState(engine, session, state)
}

function applyEarConnectionState(engine: Engine, session: Session, info: HeadsetDeviceInfo) {
  const { device } = session
  device.updateEarbuds(info)
  const hasBoth = !device.missingEarbud && !device.hasNoEarbud
  if (!hasBoth) closeGates(engine, session)
  if (engine.snapshot.status === 'paused') return engine.emitStatus()
  if (!hasBoth) pauseIfIncomplete(engine, session, engine.isRunning(session))
}

/** What was being brought to life has opened the gates again since, and may have both earbuds back. */
function pauseIfIncomplete(engine: Engine, session: Session, wasRunning = false) {
  const { device } = session
  engine.react(async () => {
    const cause = device.missingEarbud ? 'singleEarDisconnected' : 'deviceDisconnected'
    if (wasRunning || (engine.isRunning(session) && !device.isAvailable))
      await pauseForDevice(engine, session, cause)
  })
}
