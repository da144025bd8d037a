/** Runs tasks one after the other, in the order in which they were handed over. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(task: () => Result | Promise<Result>) => {
    const result = last.then(task)
    last = result.catch(() => undefined)
    return result
  }
}
