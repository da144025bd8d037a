/** Interprets a conversation over the headset, one session at a time. */
import type {
  AiSimulCommandResult,
  AiSimulEndReason,
  AiSimulLanguageUpdate,
  AiSimulListening,
  AiSimulSessionEvent,
  AiSimulStartOptions,
  AiSimulStatus,
} from '../../bridge/contract'
import { Engine, type EngineOptions } from './engine'
import type { Session } from './session'
import { hearHeadset } from './steps/headset-events'
import { updateLanguage } from './steps/language'
import { updateListening } from './steps/listening'
import { pauseSession } from './steps/pause'
import { resumeSession } from './steps/resume'
import { startSession } from './steps/start'
import { requestStop } from './steps/stop'

/** Commands run in the order in which they come; only a stop overtakes what is under way. */
export class AiSimultaneousInterpretationService {
  readonly #engine: Engine

  constructor(options: EngineOptions) {
    this.#engine = new Engine(options)
    hearHeadset(this.#engine)
  }

  /** Gives the function that ends the subscription. */
  subscribe(listener: (event: AiSimulSessionEvent) => void) {
    return this.#engine.events.add(listener)
  }

  getSnapshot() {
    return this.#engine.getSnapshot()
  }

  start(options: AiSimulStartOptions) {
    // A stop that comes after this start is meant for it, and not the one that is under way.
    this.#engine.stopping = undefined
    return this.#engine.enqueue(() => startSession(this.#engine, options))
  }

  pause(cause: 'user' | 'networkError' = 'user') {
    return this.#command('pause', ['running'], session => pauseSession(session, cause))
  }

  resume() {
    return this.#command('resume', ['paused'], resumeSession)
  }

  updateLanguage(update: AiSimulLanguageUpdate) {
    return this.#command('updateLanguage', ['running', 'paused'], session =>
      updateLanguage(session, update),
    )
  }

  updateListening(listening: AiSimulListening) {
    return this.#command('updateListening', ['waitingForMeeting', 'running', 'paused'], session =>
      updateListening(session, listening),
    )
  }

  stop(reason: AiSimulEndReason = 'user') {
    return requestStop(this.#engine, reason)
  }

  /** Runs a step of the session in one of the states that allow it. */
  #command(
    operation: string,
    allowed: AiSimulStatus[],
    step: (session: Session) => Promise<AiSimulCommandResult>,
  ) {
    const engine = this.#engine
    return engine.enqueue(() => {
      const { session, snapshot } = engine
      if (session && allowed.includes(snapshot.status)) return step(session)
      return engine.invalidState(operation)
    })
  }
}
