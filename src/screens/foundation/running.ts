import { reactive } from 'vue'

/**
 * Work that runs once at a time, and shows that it does. A key tells apart what may run side by side,
 * such as the downloads of several files. Work that finds its like running answers undefined.
 *
 *     const { run, isRunning: isDeleting } = useRunning()
 *     <ElButton :loading="isDeleting()" @click="run(deleteAll)">
 */
export function useRunning() {
  const running = reactive(new Set<unknown>())

  const isRunning = (key?: unknown) => running.has(key)

  async function run<Result>(work: () => Result, key?: unknown) {
    if (running.has(key)) return undefined
    running.add(key)
    try {
      return await work()
    } finally {
      running.delete(key)
    }
  }

  return { run, isRunning, running }
}
