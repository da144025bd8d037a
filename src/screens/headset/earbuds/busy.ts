import { reactive } from 'vue'

const FLAGS = ['initialize', 'refresh', 'connect', 'disconnect', 'recorder'] as const
export type BusyFlag = (typeof FLAGS)[number]

/** What the earbuds are doing. A mark is taken off by whoever set it, unless another one has set it since. */
export function useBusyFlags() {
  const loading = reactive(
    Object.fromEntries(FLAGS.map(flag => [flag, false])) as Record<BusyFlag, boolean>,
  )
  const holders: Partial<Record<BusyFlag, symbol>> = {}

  /** Gives the function that takes the mark off. */
  function hold(flag: BusyFlag) {
    const holder = Symbol(flag)
    holders[flag] = holder
    loading[flag] = true
    return () => {
      if (holders[flag] === holder) clear(flag)
    }
  }

  function clear(...flags: BusyFlag[]) {
    for (const flag of flags) {
      delete holders[flag]
      loading[flag] = false
    }
  }

  const isAny = (...flags: BusyFlag[]) => flags.some(flag => loading[flag])

  return { loading, hold, clear, clearAll: () => clear(...FLAGS), isAny }
}
