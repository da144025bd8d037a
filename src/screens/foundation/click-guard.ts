const DOUBLE_CLICK = 500

/**
 * For buttons whose double click does harm, such as "Retry" and "Delete": while an action runs, and
 * within a double click, another one for the same subject doesn't begin and answers undefined.
 *
 *     const guard = useClickGuard()
 *     const retry = (record: Row) => guard(() => store.retry(record), record.recordId)
 */
export function useClickGuard() {
  const held = new Set<unknown>()

  return async <Result>(action: () => Result, subject?: unknown) => {
    if (held.has(subject)) return undefined
    held.add(subject)
    const secondClick = new Promise(resolve => setTimeout(resolve, DOUBLE_CLICK))
    try {
      return await action()
    } finally {
      void secondClick.then(() => held.delete(subject))
    }
  }
}
