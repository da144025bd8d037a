interface Options {
  /** Asks for the whole transcript and takes it over; a failure waits for the next missed change. */
  fetch: () => Promise<unknown>
  /** The revision that is shown now. */
  revision: () => number
  /** Whether there is still a session whose words could be missing. */
  isActive: () => boolean
}

/** Gets what a window has missed of a transcript: one request at a time, until nothing is missing. */
export function createCatchUp({ fetch, revision, isActive }: Options) {
  let required = 0
  let isFetching = false

  async function run() {
    if (isFetching) return
    isFetching = true
    try {
      do await fetch()
      while (isActive() && revision() < required)
    } catch (error) {
      console.warn('[AiSimul] failed to resync transcript:', error)
    } finally {
      isFetching = false
    }
  }

  return {
    /** The transcript has to reach this revision. */
    reach(wanted: number) {
      required = Math.max(required, wanted)
      void run()
    },
    /** The session has ended. */
    forget() {
      required = 0
    },
  }
}
