/**
 * Keeps listeners by event name and calls them in the order they were added.
 */
type Listener = (...args: never[]) => void

/** Node's emitter, as far as preload scripts use it. */
export class EventEmitter {
  readonly #listeners = new Map<string, Listener[]>()

  on(event: string, listener: Listener) {
    // A new array each time, so an emit under way still goes through the list it began with.
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener])
  }

  off(event: string, listener: Listener) {
    const listeners = this.#listeners.get(event) ?? []
    // The same listener may be in twice; the latest goes first.
    const index = listeners.lastIndexOf(listener)
    if (index >= 0) this.#listeners.set(event, listeners.toSpliced(index, 1))
  }

  removeAll(event: string) {
    this.#listeners.delete(event)
  }

  emit(event: string, ...args: unknown[]) {
    for (const listener of this.#listeners.get(event) ?? []) listener(...(args as never[]))
  }
}
