/*
 * Moves a fake clock through the default 200 ms of quiet, to see when the action runs and what
 * each caller is told.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { debouncedAction } from './debounced-action'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('runs a burst once, with the last arguments, and every call learns the outcome', async () => {
  const action = vi.fn()
  const { run } = debouncedAction(action)
  // The second call restarts the wait and gets the same promise as the first, so both learn the
  // outcome of the run with 'b'.
  const calls = [run('a'), run('b')]
  await vi.advanceTimersByTimeAsync(199)
  expect(action).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(await Promise.all(calls)).toEqual(['done', 'done'])
  expect(action.mock.calls).toEqual([['b']])
})

it('drops a call while an action with the same mark runs, and clears the mark after a failure', async () => {
  const busy = ref(false)
  const onError = vi.fn()
  // Replaced once the slow action begins, which is after its 200 ms, so calling it sooner would
  // reject nothing.
  let fail = (_: Error) => {}
  const slow = debouncedAction(() => new Promise((_, reject) => (fail = reject)), { busy, onError })
  const other = debouncedAction(vi.fn(), { busy })

  const first = slow.run()
  await vi.advanceTimersByTimeAsync(200)
  const second = other.run()
  // The second action's own wait ends here, finds the shared mark still set by the first, and
  // gives up without running.
  await vi.advanceTimersByTimeAsync(200)
  expect(await second).toBe('dropped')

  fail(new Error('lost'))
  expect(await first).toBe('failed')
  expect(onError).toHaveBeenCalledOnce()
  expect(busy.value).toBe(false)
})
