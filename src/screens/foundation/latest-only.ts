import { getCurrentScope, onScopeDispose } from 'vue'

export interface Turn {
  /** False as soon as a later turn has begun or the owner has gone: its results count no more. */
  readonly isLatest: boolean
  /** Aborted at the same moment; hand it to `request` to stop the transfer too. */
  readonly signal: AbortSignal
}

/**
 * For searches, loads and polls that overlap: only the latest one may change what is shown.
 *
 *     const turn = loads.begin()
 *     const reply = await request({ …, signal: turn.signal })
 *     if (turn.isLatest) records.value = reply.data
 */
export function useLatestOnly() {
  let controller = new AbortController()

  /** Ends the present turn without a new one. */
  const cancel = () => controller.abort()

  function begin(): Turn {
    cancel()
    controller = new AbortController()
    const { signal } = controller
    return {
      signal,
      get isLatest() {
        return !signal.aborted
      },
    }
  }

  if (getCurrentScope()) onScopeDispose(cancel)
  return { begin, cancel }
}
