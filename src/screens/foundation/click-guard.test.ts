/*
 * Steps a fake clock through the 500 ms hold of a quick action and the 2000 ms run of a slow one,
 * counting how often each really begins.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useClickGuard } from './click-guard'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('begins an action once while it runs and within a double click, for each subject apart', async () => {
  const guard = useClickGuard()
  const quick = vi.fn()
  await guard(quick, 'a')
  await guard(quick, 'a')
  await guard(quick, 'b')
  expect(quick).toHaveBeenCalledTimes(2)

  await vi.advanceTimersByTimeAsync(500)
  const slow = vi.fn(() => new Promise((_, fail) => setTimeout(fail, 2000)))
  // The rejection is expected before the clock moves, since it comes during a later advance and
  // would otherwise count as unhandled.
  const failing = expect(guard(slow, 'a')).rejects.toBeUndefined()
  // 1500 ms is past the double click but short of the action's 2000 ms, so it is the running
  // action that still holds 'a'.
  await vi.advanceTimersByTimeAsync(1500)
  await guard(slow, 'a')
  expect(slow).toHaveBeenCalledOnce()

  await vi.advanceTimersByTimeAsync(500)
  await failing
  await guard(quick, 'a')
  expect(quick).toHaveBeenCalledTimes(3)
})
