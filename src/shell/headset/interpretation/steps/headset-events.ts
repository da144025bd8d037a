/**
 * What a session makes of the headset's news. Sound stops at once where it must; everything slower
 * waits for its turn.
 */
import type {
  AiSimulPauseCause,
  HeadsetDeviceInfo,
  HeadsetEvent,
  HeadsetWorkState,
} from '../../../bridge/contract'
import { summarizeEvent } from '../diagnostics/headset-summary'
import type { Engine } from '../engine'
import type { Session } from '../session'
import { normalizeError, recoverableError } from '../session-error'
import { sideOfPlayer } from '../sound/session-playback'
import { activateWaitingSession } from './activation'
import { closeClients } from './connections'
import { pauseHeadset, pauseSession } from './pause'
import { refreshDeviceAvailability, silenceLater } from './recorder'
import { resumeSession } from './resume'
import { failSession, requestStop } from './stop'

/** The headset's word for a meeting or call in progress. */
export const IN_MEETING = 4

/** Brings the headset's news, its commands and its sound to whatever session there is. */
export function hearHeadset(engine: Engine) {
  const { headset } = engine
  headset.subscribeEvent(event => {
    const { log, session } = engine
    const phase = session ? undefined : 'preflight'
    log?.write('headsetEvent', { ...summarizeEvent(event), phase })
    if (session) handleHeadsetEvent(session, event)
  })
  headset.subscribeDiagnostic(diagnostic => engine.log?.write('headsetCommand', { ...diagnostic }))
  headset.subscribeData(frame => engine.session?.uplink.take(frame))
}

function handleHeadsetEvent(session: Session, event: HeadsetEvent) {
  switch (event.event) {
    case 'workStateChanged':
      return meetWorkState(session, event.payload)
    case 'recorderStateChanged': {
      const { sessionId, state } = event.payload
      if (sessionId !== session.recorderSessionId) return
      if (state === 'interrupted') meetInterruption(session)
      // The headset may obey a resume after it was given up.
      if (state === 'recording') silenceLater(session)
      return
    }
    case 'error':
      return meetError(session, event.payload)
    case 'droppedFrames': {
      session.sdkDroppedFrames = Math.max(session.sdkDroppedFrames, event.payload.total)
      return session.log('sdkDroppedFrames', { total: session.sdkDroppedFrames })
    }
    case 'deviceDisconnected':
      return loseDevice(session)
    case 'connectionStateChanged':
      if (event.payload !== 'connected') return loseDevice(session)
      return meetDeviceAgain(session)
    case 'bluetoothStateChanged':
      if (event.payload !== 'poweredOn') loseDevice(session)
      return
    case 'deviceConnected':
      return meetDeviceAgain(session)
    case 'playerFinished': {
      const side = sideOfPlayer(event.payload.audioType)
      if (side && event.payload.sessionId === session.recorderSessionId)
        session.playback.meetFinished(side)
      return
    }
    case 'deviceInfoChanged': {
      const { leftState, rightState } = event.payload
      if (leftState !== undefined || rightState !== undefined)
        return applyEarConnectionState(session, event.payload)
      session.react(() => refreshEarConnectionState(session))
    }
  }
}

function meetWorkState(session: Session, { state }: HeadsetWorkState) {
  const { engine } = session
  session.meetingConnected = state === IN_MEETING
  const { status } = engine.snapshot
  if (session.meetingConnected) {
    if (status === 'waitingForMeeting') {
      activateWaitingSession(session)
      return pauseIfIncomplete(session)
    }
    if (!session.activationStarted) return
    return session.react(async () => {
      const { status, pauseCause } = engine.snapshot
      const hasWaited = status === 'paused' && pauseCause === 'meetingDisconnected'
      if (session.meetingConnected && hasWaited) await resumeSession(session)
    })
  }
  if (!session.activationStarted) return
  if (status === 'running') return void requestStop(engine, 'meetingDisconnected')
  // A meeting that ends while the session is being brought to life must not leave it running alone.
  if (!['starting', 'resuming', 'reconnecting'].includes(status)) return
  session.react(() => {
    if (session.isRunning && !session.meetingConnected)
      void requestStop(engine, 'meetingDisconnected')
  })
}

function meetInterruption(session: Session) {
  if (!session.isRunning) {
    // What is under way may end with a session that runs without its microphones.
    return session.react(async () => {
      if (!session.isRunning) return
      const { recorderState } = await session.headset.getSnapshot()
      if (recorderState === 'interrupted') meetInterruption(session)
    })
  }
  session.closeGates()
  session.react(async () => {
    await refreshDeviceAvailability(session)
    const cause = causeOfInterruption(session)
    const message = 'Headset recorder session was interrupted'
    // A lost headset or meeting is told by the pause.
    if (cause === 'networkError')
      session.engine.raise(recoverableError('recorderInterrupted', message))
    if (session.isRunning) await pauseSession(session, cause, true)
  })
}

function causeOfInterruption({ meetingConnected, device }: Session): AiSimulPauseCause {
  if (!meetingConnected) return 'meetingDisconnected'
  return device.isAvailable ? 'networkError' : device.loss
}

function meetError(session: Session, payload: unknown) {
  const { engine } = session
  const error = normalizeError(payload)
  engine.snapshot.lastError = error
  if (!error.recoverable) return session.react(() => failSession(session, payload))
  if (!session.isRunning) return
  session.closeGates()
  engine.raise(error)
  session.react(async () => {
    if (session.isRunning) await pauseSession(session, 'networkError')
  })
}

function loseDevice(session: Session) {
  session.device.lose()
  session.closeGates()
  session.react(() => pauseForDevice(session))
}

function meetDeviceAgain(session: Session) {
  session.device.regain()
  session.react(async () => {
    await refreshDeviceAvailability(session)
    // A paused session says anew whether it can go on.
    session.engine.emitStatus()
    // Nobody could tell of a call that began or ended meanwhile.
    meetWorkState(session, await session.headset.getWorkState())
  })
}

async function pauseForDevice(session: Session) {
  const { engine } = session
  const cause = session.device.loss
  const { status, pauseCause } = engine.snapshot
  if (status === 'running') await pauseSession(session, cause)
  if (status === 'reconnecting') {
    // The reconnection that waits for its turn will find nothing to do, also for the headset.
    await pauseHeadset(session, cause)
    closeClients(session)
    engine.setStatus('paused', cause)
  }
  if (status === 'paused') {
    // A session at its limit can't go on with the headset back either.
    const isKept = cause === 'singleEarDisconnected' || pauseCause === 'sessionDurationLimit'
    engine.setStatus('paused', isKept ? pauseCause : cause)
  }
}

async function refreshEarConnectionState(session: Session) {
  const state = await session.headset.getDeviceState().catch(() => undefined)
  if (state) applyEarConnectionState(session, state)
}

function applyEarConnectionState(session: Session, info: HeadsetDeviceInfo) {
  const { engine, device } = session
  device.updateEarbuds(info)
  if (!device.hasBothEarbuds) session.closeGates()
  if (engine.snapshot.status === 'paused') return engine.emitStatus()
  if (!device.hasBothEarbuds) pauseIfIncomplete(session, session.isRunning)
}

/** What was being brought to life has opened the gates again since, and may have both earbuds back. */
function pauseIfIncomplete(session: Session, wasRunning = false) {
  const { device } = session
  session.react(async () => {
    if (wasRunning || (session.isRunning && !device.isAvailable)) await pauseForDevice(session)
  })
}
