import { watch } from 'vue'

export interface CrossWindowSyncOptions<State extends object> {
  /** The observable record that is kept equal in several windows. */
  state: State
  /** Sends this window's own change to the shell; does nothing in a read-only mirror. */
  push: (state: State) => void
  subscribe: (listener: (patch: Partial<State> | null | undefined) => void) => () => void
  /** Asks the shell for its present copy. */
  pull?: () => Promise<Partial<State> | null | undefined>
  /**
   * Set when the shell sends every push back to its sender too: an echo that arrives late must not
   * undo what the user has typed since.
   */
  hasEcho?: boolean
}

/** Keeps a record equal in several windows, through the shell; gives the function that ends it. */
export function bindCrossWindowSync<State extends object>({
  state,
  push,
  subscribe,
  pull,
  hasEcho = false,
}: CrossWindowSyncOptions<State>) {
  let suppress = false
  let awaitedEchoes = 0

  function apply(patch: Partial<State> | null | undefined) {
    if (!patch) return
    suppress = true
    try {
      // What comes over the bridge is frozen, down to its last record.
      Object.assign(state, structuredClone(patch))
    } finally {
      // The report of this merge is queued by its first change, so it comes before this.
      queueMicrotask(() => {
        suppress = false
      })
    }
  }

  function receive(patch: Partial<State> | null | undefined) {
    if (awaitedEchoes > 0) awaitedEchoes--
    else apply(patch)
  }

  pull?.().then(apply, () => {
    // The state stays as it is; later pushes of the shell still arrive.
  })
  const unsubscribe = subscribe(receive)
  const stopWatching = watch(
    () => state,
    () => {
      if (suppress) return
      if (hasEcho) awaitedEchoes++
      push(JSON.parse(JSON.stringify(state)))
    },
    { deep: true },
  )

  return () => {
    unsubscribe()
    stopWatching()
  }
}
