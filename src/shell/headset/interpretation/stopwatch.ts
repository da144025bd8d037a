/** Adds up the spans of time during which something ran, in milliseconds. */
export class Stopwatch {
  #before = 0
  #startedAt: number | undefined

  get isRunning() {
    return this.#startedAt !== undefined
  }

  get elapsed() {
    return this.#before + (this.#startedAt === undefined ? 0 : performance.now() - this.#startedAt)
  }

  /** A span that is open goes on in the new one. */
  start() {
    this.stop()
    this.#startedAt = performance.now()
  }

  stop() {
    this.#before = this.elapsed
    this.#startedAt = undefined
  }
}
