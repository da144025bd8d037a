/**
 * What all steps of an interpretation session share: its state as the windows see it, the events that
 * tell them, the chain on which steps run one after another, and the gates for sound.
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
import type { DiagnosticDetails } from './diagnostic-class'
import type { DiagnosticContext, DiagnosticsLog } from './diagnostics-log'
import type { CreateOpusEncoder } from './pcm-to-opus-encoder'
import type { Session } from './session'
import { recoverableError } from './session-error'
import type { SessionHeadset } from './session-headset'
import { TranscriptAssembler } from './transcript-assembler'
import { TranscriptPublisher } from './transcript-publisher'

export interface EngineOptions {
  headset: SessionHeadset
  openSocket: OpenSocket
  createOpusEncoder: CreateOpusEncoder
  diagnostics: DiagnosticsLog
  /** For the log of a start. */
  application: { mode: string; appVersion: string; platform: string; arch: string }
}

/** What follows from the session as it stands is worked out whenever somebody asks. */
type Derived = 'canResume' | 'disconnectedSide' | 'translationElapsedMs'

const idleSnapshot = (): Omit<AiSimulSnapshot, Derived> => ({
  status: 'idle',
  transcriptRevision: 0,
  transcriptItems: [],
  listening: { self: 'bilingual', peer: 'bilingual' },
})

export class Engine {
  readonly headset: SessionHeadset
  readonly transcripts = new TranscriptAssembler()
  readonly publisher: TranscriptPublisher
  snapshot = idleSnapshot()
  session: Session | undefined
  /** Settles with the stop that is under way, as long as no start follows it. */
  stopping: Promise<AiSimulCommandResult> | undefined
  /** Advanced by every start and every end, so that what comes late belongs to no session. */
  generation = 0
  /** Runs steps one after another; each caller hears of its own. */
  readonly enqueue = createQueue()
  readonly events = new Listeners<AiSimulSessionEvent>('[AiSimul] event listener failed:')

  constructor(readonly options: EngineOptions) {
    this.headset = options.headset
    this.publisher = new TranscriptPublisher(this.transcripts, (patch, items) => {
      this.snapshot.transcriptRevision = patch.revision
      this.snapshot.transcriptItems = items
      this.emit(patch)
    })
  }

  /** Runs a step that nobody waits for. */
  react(step: () => unknown) {
    this.enqueue(step).catch(error => console.error('[AiSimul] step failed:', error))
  }

  emit(event: AiSimulSessionEvent) {
    this.events.tell(event)
  }

  isCurrent(session: Session) {
    return session === this.session && session.generation === this.generation
  }

  isRunning(session: Session) {
    return this.isCurrent(session) && this.snapshot.status === 'running'
  }

  log(context: DiagnosticContext, event: string, details?: DiagnosticDetails, toConsole?: boolean) {
    this.options.diagnostics.write(context, event, details, toConsole)
  }

  getSnapshot(): AiSimulSnapshot {
    return { ...structuredClone(this.snapshot), ...this.#derived }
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
    this.snapshot = { ...idleSnapshot(), ...change }
  }

  setStatus(status: AiSimulStatus, pauseCause?: AiSimulPauseCause) {
    const { snapshot, session } = this
    if (session && status !== snapshot.status) {
      const details = { from: snapshot.status, to: status, pauseCause }
      this.log(session, 'statusTransition', details)
    }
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

  openMediaGate(session: Session) {
    session.mediaGateOpen = true
    session.translationTime.start()
  }

  closeMediaGate(session: Session) {
    session.translationTime.stop()
    session.recorderTime.stop()
    session.mediaGateOpen = false
    session.uplink.reset()
  }

  closeSpeechGate(session: Session) {
    session.speechGateOpen = false
    session.playback.clear()
  }

  closeGates(session: Session) {
    this.closeMediaGate(session)
    this.closeSpeechGate(session)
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
