import { retryDelay } from '../../waiting'

/** A recorder that could not be stopped is tried again: its microphones must not stay open unseen. */
export class UnstoppedRecorder {
  /** A start that fails because of one of them leaves another. */
  private readonly sessionIds = new Set<string>()
  private retries = 0
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly stop: (sessionId: string) => Promise<unknown>) {}

  keep(sessionId: string) {
    this.sessionIds.add(sessionId)
    this.retries = 0
    this.retryLater()
  }

  async retry() {
    clearTimeout(this.timer)
    const stops = [...this.sessionIds].map(async sessionId => {
      await this.stop(sessionId)
      this.sessionIds.delete(sessionId)
    })
    const results = await Promise.allSettled(stops)
    if (results.every(({ status }) => status === 'fulfilled')) return
    this.retries += 1
    this.retryLater()
  }

  private retryLater() {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.retry(), retryDelay(this.retries))
  }
}
