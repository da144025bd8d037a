/**
 * What lasts from session to session: the state as the windows see it, the events that tell them, and the
 * chain on which steps run one after another.
 */
import { createQueue } from '@/common/queue'
import type {
  AiSimulCommandResult,
  AiSimulError,
  AiSimulPauseCause,
  AiSimulSessionEvent,
  AiSimulSnapshot,
  AiSimulStatus,
} from '../../bridge/contract'
import { Listeners } from '../../listeners'
import type { OpenSocket } from '../../socket'
import type { HeadsetService } from '../earbuds/headset-service'
import type { CreateLogFile, DiagnosticsLog } from './diagnostics/diagnostics-log'
import type { Session } from './session'
import { recoverableError } from './session-error'
import type { CreateOpusEncoder } from './sound/pcm-to-opus-encoder'
import { TranscriptAssembler } from './transcript/transcript-assembler'
import { TranscriptPublisher } from './transcript/transcript-publisher'

/** The name under which a session holds the headset's recorder and players. */
export const LEASE_OWNER = 'ai-simultaneous-interpretation'

export interface EngineOptions {
  headset: HeadsetService
  openSocket: OpenSocket
  createOpusEncoder: CreateOpusEncoder
  createLogFile: CreateLogFile
  /** For the log of a start. */
  application: { mode: string; appVersion: string; platform: string; arch: string }
}

/** What follows from the session as it stands is worked out whenever somebody asks. */
type Derived = 'canResume' | 'disconnectedSide' | 'translationElapsedMs'
type Published = keyof TranscriptPublisher['published']

const idleSnapshot = (): Omit<AiSimulSnapshot, Derived | Published> => ({
  status: 'idle',
  listening: { self: 'bilingual', peer: 'bilingual' },
})

export class Engine {
  readonly headset: HeadsetService
  readonly transcripts = new TranscriptAssembler()
  readonly publisher: TranscriptPublisher
  snapshot = idleSnapshot()
  /** From the beginning of a start until its session is over. */
  log: DiagnosticsLog | undefined
  session: Session | undefined
  /** Settles with the stop that is under way, as long as no start follows it. */
  stopping: Promise<AiSimulCommandResult> | undefined
  /** Runs steps one after another; each caller hears of its own. */
  readonly enqueue = createQueue()
  readonly events = new Listeners<AiSimulSessionEvent>('[AiSimul] event listener failed:')

  constructor(readonly options: EngineOptions) {
    this.headset = options.headset
    this.publisher = new TranscriptPublisher(this.transcripts, patch => this.emit(patch))
  }

  emit(event: AiSimulSessionEvent) {
    this.events.tell(event)
  }

  getSnapshot(): AiSimulSnapshot {
    return { ...structuredClone(this.snapshot), ...this.#derived, ...this.publisher.published }
  }

  success(): AiSimulCommandResult {
    return { ok: true, snapshot: this.getSnapshot() }
  }

  failure(error: AiSimulError): AiSimulCommandResult {
    return { ok: false, error, snapshot: this.getSnapshot() }
  }

  invalidState(operation: string) {
    const message = `Cannot ${operation} while AI simul is ${this.snapshot.status}`
    return this.failure(recoverableError('invalidState', message))
  }

  /** Begins anew, for a start or after an end. */
  resetSnapshot(change: Partial<Engine['snapshot']> = {}) {
    this.transcripts.reset()
    this.publisher.reset()
    this.snapshot = { ...idleSnapshot(), ...change }
    this.log = undefined
  }

  setStatus(status: AiSimulStatus, pauseCause?: AiSimulPauseCause) {
    const { snapshot, session } = this
    if (status !== snapshot.status)
      session?.log('statusTransition', { from: snapshot.status, to: status, pauseCause })
    snapshot.status = status
    snapshot.pauseCause = pauseCause
    if (status === 'running') snapshot.lastError = undefined
    this.emitStatus()
  }

  emitStatus() {
    const { status, pauseCause } = this.snapshot
    this.emit({ type: 'status', status, pauseCause, ...this.#derived })
  }

  /** Tells the windows of a failure, and keeps it for those that ask later. */
  raise(error: AiSimulError) {
    this.snapshot.lastError = error
    this.emit({ type: 'error', error })
  }

  /** A session that has lasted as long as it may can only be ended. */
  get canResume() {
    const { status, pauseCause } = this.snapshot
    if (status !== 'paused') return status === 'running'
    return pauseCause !== 'sessionDurationLimit' && this.session?.device.isAvailable === true
  }

  get #derived(): Pick<AiSimulSnapshot, Derived> {
    return {
      canResume: this.canResume,
      disconnectedSide: this.session?.device.missingEarbud,
      translationElapsedMs: Math.round(this.session?.translationTime.elapsed ?? 0),
    }
  }
}
