interface Job {
  due: number
  run: () => unknown
}

/** Work of the service that takes its time; a test can let that time pass at once. */
export class Clock {
  private jobs: Job[] = []
  private readonly running = new Set<Promise<unknown>>()
  private ahead = 0

  now() {
    return Date.now() + this.ahead
  }

  after(time: number, run: () => unknown) {
    this.jobs.push({ due: this.now() + time, run })
    // A timer may be a millisecond early by the clock.
    setTimeout(() => this.runDue(), time + 1).unref()
  }

  /** Settles when all that was due has been done, with what followed from it. */
  async pass(time: number) {
    this.ahead += time
    await this.runDue()
    // What real time has begun a moment earlier.
    await Promise.all(this.running)
  }

  private async runDue() {
    for (;;) {
      const [job] = this.jobs
        .filter(({ due }) => due <= this.now())
        .sort((one, other) => one.due - other.due)
      if (!job) return
      this.jobs = this.jobs.filter(other => other !== job)
      const work = (async () => job.run())()
      this.running.add(work)
      await work.finally(() => this.running.delete(work))
    }
  }
}
