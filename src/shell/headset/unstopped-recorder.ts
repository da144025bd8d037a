/** Doubles with every retry, so that earbuds that hang hold up little else. */
const FIRST_DELAY = 1000
const MOST_RETRIES = 5

/** A recorder that could not be stopped is tried again: its microphones must not stay open unseen. */
export class UnstoppedRecorder {
  private sessionId: string | undefined
  private retries = 0
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly stop: (sessionId: string) => Promise<unknown>) {}

  keep(sessionId: string) {
    this.sessionId = sessionId
    this.retries = 0
    this.retryLater()
  }

  async retry() {
    clearTimeout(this.timer)
    const { sessionId } = this
    if (sessionId === undefined) return
    try {
      await this.stop(sessionId)
      if (this.sessionId === sessionId) this.sessionId = undefined
    } catch {
      this.retries += 1
      if (this.sessionId === sessionId && this.retries < MOST_RETRIES) this.retryLater()
    }
  }

  private retryLater() {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.retry(), FIRST_DELAY * 2 ** this.retries)
  }
}
