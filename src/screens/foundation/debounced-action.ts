import { type Ref, readonly, ref } from 'vue'
import { showFailure } from './failure'

/** "dropped": another action was still running, so this one never began. */
export type ActionOutcome = 'done' | 'failed' | 'dropped'

export interface DebouncedActionOptions {
  /** Milliseconds of quiet after the last call before the action runs. */
  delay?: number
  /** Give several actions the same mark to let only one of them run at a time. */
  busy?: Ref<boolean>
  /** Receives what escapes the action; a toast about the network by default. */
  onError?: (error: unknown) => void
}

/**
 * An action behind a button that people click twice: a burst of calls runs it once, with the last
 * arguments, and never while it is still busy. Every call of a burst learns its outcome, so that
 * callers can clear what they marked when they were clicked.
 */
export function debouncedAction<Args extends unknown[]>(
  action: (...args: Args) => unknown,
  { delay = 200, busy = ref(false), onError = () => showFailure() }: DebouncedActionOptions = {},
) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let burst: Promise<ActionOutcome> | undefined
  let settle: (outcome: Promise<ActionOutcome>) => void

  async function perform(args: Args): Promise<ActionOutcome> {
    if (busy.value) return 'dropped'
    busy.value = true
    try {
      await action(...args)
      return 'done'
    } catch (error) {
      onError(error)
      return 'failed'
    } finally {
      busy.value = false
    }
  }

  function run(...args: Args) {
    clearTimeout(timer)
    burst ??= new Promise(resolve => {
      settle = resolve
    })
    timer = setTimeout(() => {
      burst = undefined
      settle(perform(args))
    }, delay)
    return burst
  }

  return { run, busy: readonly(busy) }
}
