/** Interprets a conversation over the headset, one session at a time. */
import type {
  AiSimulEndReason,
  AiSimulLanguageUpdate,
  AiSimulListening,
  AiSimulSessionEvent,
  AiSimulStartOptions,
} from '../../bridge/contract'
import { Engine, type EngineOptions } from './engine'
import { updateLanguage } from './language'
import { updateListening } from './listening'
import { pauseSession } from './pause'
import { resumeSession } from './resume'
import { startSession } from './start'
import { requestStop } from './stop'

/** Commands run in the order in which they come; only a stop overtakes what is under way. */
export class AiSimultaneousInterpretationService {
  readonly #engine: Engine

  constructor(options: EngineOptions) {
    this.#engine = new Engine(options)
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
    return this.#engine.enqueue(() => pauseSession(this.#engine, cause))
  }

  resume() {
    return this.#engine.enqueue(() => resumeSession(this.#engine))
  }

  updateLanguage(update: AiSimulLanguageUpdate) {
    return this.#engine.enqueue(() => updateLanguage(this.#engine, update))
  }

  updateListening(listening: AiSimulListening) {
    return this.#engine.enqueue(() => updateListening(this.#engine, listening))
  }

  stop(reason: AiSimulEndReason = 'user') {
    return requestStop(this.#engine, reason)
  }
}
