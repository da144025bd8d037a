/** One interpretation session, from the moment that it has the headset until all is given back. */
import type { AiSimulSide, AiSimulStartOptions } from '../../bridge/contract'
import { DeviceAvailability } from './device-availability'
import type { TrafficWindow } from './diagnostic-traffic'
import type { DiagnosticContext } from './diagnostics-log'
import type { EarphoneWsClient } from './earphone-ws-client'
import type { Engine } from './engine'
import type { AiSimulRouteConfig } from './protocol'
import { SessionPlayback } from './session-playback'
import { SessionUplink } from './session-uplink'
import { Stopwatch } from './stopwatch'

/** What happens when a route fails while the session runs. */
export interface RouteFailures {
  onFatalError(session: Session, side: AiSimulSide, error: Error): void
  /** The connection is lost, or takes no more sound. */
  onUnexpectedClose(session: Session): void
}

export interface SessionSetting {
  context: DiagnosticContext
  options: AiSimulStartOptions
  deviceId: string
  caseSerialNumber: string
  recorderSessionId: string
  routes: Record<AiSimulSide, AiSimulRouteConfig>
  failures: RouteFailures
}

export class Session implements DiagnosticContext {
  readonly serviceSessionId: string
  readonly createdAt: number
  traffic: TrafficWindow | undefined
  /** Only this device counts as the session's headset. */
  readonly originalDeviceId: string
  readonly caseSerialNumber: string
  /** Changed in place by the live updates. */
  readonly options: AiSimulStartOptions
  /** They keep the records' ids from connection to connection. */
  readonly routes: Record<AiSimulSide, AiSimulRouteConfig>
  clients: Partial<Record<AiSimulSide, EarphoneWsClient>> = {}
  /** Names the headset's recorder session; a recorder that starts afresh gets another. */
  recorderSessionId: string

  /** What the earbuds pick up is sent; translated speech is played. */
  mediaGateOpen = false
  speechGateOpen = false
  /** The headset is in a meeting or call. */
  meetingConnected = false
  /** A stop was asked for: whatever is under way gives up at its next step. */
  cancelRequested = false
  /** From here on the microphones may be open. */
  activationStarted = false
  /** Routes that the service has failed, if only for a while. */
  readonly failedSides = new Set<AiSimulSide>()
  sdkDroppedFrames = 0

  readonly translationTime = new Stopwatch()
  readonly recorderTime = new Stopwatch()
  durationTimer: NodeJS.Timeout | undefined
  noContentTimer: NodeJS.Timeout | undefined
  silenceTimer: NodeJS.Timeout | undefined
  greeting: { cancel(): void } | undefined

  readonly failures: RouteFailures
  readonly device = new DeviceAvailability()
  readonly playback: SessionPlayback
  readonly uplink: SessionUplink
  /** Ends the subscriptions to the headset. */
  unsubscribe: () => void = () => {}

  constructor(
    engine: Engine,
    readonly generation: number,
    setting: SessionSetting,
  ) {
    const { context, options } = setting
    this.serviceSessionId = context.serviceSessionId
    this.createdAt = context.createdAt
    this.traffic = context.traffic
    this.options = structuredClone(options)
    this.originalDeviceId = setting.deviceId
    this.caseSerialNumber = setting.caseSerialNumber
    this.recorderSessionId = setting.recorderSessionId
    this.routes = setting.routes
    this.failures = setting.failures
    this.playback = new SessionPlayback(engine, this)
    this.uplink = new SessionUplink(engine, this)
  }

  getServiceSession(side: AiSimulSide) {
    return this.clients[side]?.getSessionId() || undefined
  }

  get twinRecordId() {
    return this.routes.local.twinRecordId
  }

  /** Names the headset's recorder, as all its commands do. */
  get recorder() {
    return { sessionId: this.recorderSessionId, mode: 'call' as const }
  }

  /** The recorder with the whole seconds that it has recorded. */
  get recorderProgress() {
    return { ...this.recorder, recordTime: Math.floor(this.recorderTime.elapsed / 1000) }
  }
}
