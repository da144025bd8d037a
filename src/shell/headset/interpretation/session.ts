/** One interpretation session, from the moment that it has the headset until all is given back. */
import { randomUUID } from 'node:crypto'
import type { AiSimulSide, AiSimulStartOptions } from '../../bridge/contract'
import { titleOfToday } from '../../record-title'
import { DeviceAvailability } from './device-availability'
import type { DiagnosticDetails } from './diagnostics/diagnostic-class'
import type { DiagnosticsLog } from './diagnostics/diagnostics-log'
import type { Engine } from './engine'
import type { EarphoneWsClient } from './route/earphone-ws-client'
import { type AiSimulProtocolConfig, routesOf } from './route/protocol'
import { SessionPlayback } from './sound/session-playback'
import { SessionUplink } from './sound/session-uplink'
import { Stopwatch } from './stopwatch'

/** What happens when a route fails while the session runs. */
interface RouteFailures {
  onFatalError(session: Session, side: AiSimulSide, error: Error): void
  /** The connection is lost, or takes no more sound. */
  onUnexpectedClose(session: Session): void
}

export class Session {
  clients: Partial<Record<AiSimulSide, EarphoneWsClient>> = {}
  /** Names the headset's recorder session; a recorder that starts afresh gets another. */
  recorderSessionId: string = randomUUID()

  /** Ties the records of both routes together. */
  twinRecordId: string = randomUUID()
  readonly recordTitle = titleOfToday('AI同传记录')
  /** As the service has named the records; every further connection continues them. */
  recordIds: Partial<Record<AiSimulSide, string>> = {}

  /** Translated speech is played. */
  speechGateOpen = false
  /** The headset is in a meeting or call. */
  meetingConnected = false
  /** A stop was asked for: whatever is under way gives up at its next step. */
  cancelRequested = false
  /** From here on the microphones may be open. */
  activationStarted = false
  /** The service has failed a route, if only for a while. */
  hasFailedRoute = false
  sdkDroppedFrames = 0

  readonly translationTime = new Stopwatch()
  readonly recorderTime = new Stopwatch()
  durationTimer: NodeJS.Timeout | undefined
  noContentTimer: NodeJS.Timeout | undefined
  silenceTimer: NodeJS.Timeout | undefined
  greeting: { cancel(): void } | undefined

  readonly device = new DeviceAvailability()
  readonly playback: SessionPlayback
  readonly uplink: SessionUplink

  constructor(
    readonly engine: Engine,
    private readonly diagnostics: DiagnosticsLog,
    /** Replaced by the live updates. */
    public options: AiSimulStartOptions,
    /** Only this device counts as the session's headset. */
    readonly originalDeviceId: string,
    readonly protocol: AiSimulProtocolConfig,
    readonly failures: RouteFailures,
  ) {
    this.playback = new SessionPlayback(this)
    this.uplink = new SessionUplink(this)
  }

  /** What comes late belongs to no session any more. */
  get isCurrent() {
    return this === this.engine.session
  }

  get isRunning() {
    return this.isCurrent && this.engine.snapshot.status === 'running'
  }

  /** Runs a step that nobody waits for, unless the session is over when its turn comes. */
  react(step: () => unknown) {
    this.engine
      .enqueue(() => (this.isCurrent ? step() : undefined))
      .catch(error => console.error('[AiSimul] step failed:', error))
  }

  log(event: string, details: DiagnosticDetails = {}) {
    const sid = details.sid ?? this.clients[details.side as AiSimulSide]?.getSessionId()
    this.diagnostics.write(event, { ...details, sid: sid || undefined })
  }

  get headset() {
    return this.engine.headset
  }

  get routes() {
    return routesOf(this)
  }

  /** Names the headset's recorder, as all its commands do. */
  get recorder() {
    return { sessionId: this.recorderSessionId, mode: 'call' as const }
  }

  /** The recorder with the whole seconds that it has recorded. */
  get recorderProgress() {
    return { ...this.recorder, recordTime: Math.floor(this.recorderTime.elapsed / 1000) }
  }

  /** What the earbuds pick up is sent, and counts as time of translation. */
  get mediaGateOpen() {
    return this.translationTime.isRunning
  }

  openMediaGate() {
    this.translationTime.start()
  }

  closeMediaGate() {
    if (!this.mediaGateOpen) return
    this.translationTime.stop()
    this.recorderTime.stop()
    this.uplink.reset()
  }

  /** No sound is sent or played until the session goes on. */
  closeGates() {
    this.closeMediaGate()
    this.speechGateOpen = false
    this.playback.clear()
  }
}
