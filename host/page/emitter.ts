type Listener = (...args: never[]) => void

/** Node's emitter, as far as preload scripts use it. */
export class EventEmitter {
  readonly #listeners = new Map<string, Listener[]>()

  on(event: string, listener: Listener) {
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener])
  }

  once(event: string, listener: Listener) {
    const wrapper = Object.assign(
      (...args: never[]) => {
        this.off(event, wrapper)
        listener(...args)
      },
      { listener },
    )
    this.on(event, wrapper)
  }

  off(event: string, listener: Listener) {
    const listeners = this.#listeners.get(event) ?? []
    const index = listeners.findLastIndex(
      item => item === listener || (item as { listener?: Listener }).listener === listener,
    )
    if (index >= 0) this.#listeners.set(event, listeners.toSpliced(index, 1))
  }

  removeAll(event?: string) {
    if (event === undefined) this.#listeners.clear()
    else this.#listeners.delete(event)
  }

  count(event: string) {
    return this.#listeners.get(event)?.length ?? 0
  }

  emit(event: string, ...args: unknown[]) {
    for (const listener of this.#listeners.get(event) ?? []) listener(...(args as never[]))
  }
}
