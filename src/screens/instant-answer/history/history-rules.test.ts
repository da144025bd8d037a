// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { formatCreateTime, formatDuration, formatFullTime, formatQaTime } from './times'
import { turnAt } from './turn-at'

vi.mock('../../foundation/bridge', () => ({ desktopBridge: undefined, isDesktopApp: false }))
afterEach(() => vi.useRealTimers())

it('writes times as the list and the details show them', () => {
  // formatCreateTime drops the year only when it is the present one, so the clock has to stand in
  // 2024 for these expectations to hold.
  vi.useFakeTimers({ now: new Date(2024, 5, 1) })
  const times = [new Date(2024, 2, 5, 9, 7), new Date(2023, 2, 5, 9, 7)].map(Number)
  expect([0, 59, 3599, 3600, 360_000].map(formatDuration)).toEqual([
    '-',
    '00:59',
    '59:59',
    '01:00:00',
    '100:00:00',
  ])
  // 59,999 ms are 59.999 seconds and show as 00:59: the fraction is cut, not rounded up to a
  // minute.
  expect([undefined, 59_999, 3_723_000].map(formatQaTime)).toEqual(['00:00', '00:59', '01:02:03'])
  expect([0, ...times].map(formatCreateTime)).toEqual(['-', '03-05 09:07', '2023-03-05 09:07'])
  expect([0, times[0]].map(formatFullTime)).toEqual(['-', '2024-03-05 09:07'])
})

it('finds the turn that is heard', () => {
  const turns = [1000, 5000, 5000, 9000].map((questionStartMs, n) => ({
    qaUid: `${n}`,
    question: '',
    answer: '',
    questionStartMs,
  }))
  // At 5000 the last turn reached is index 2, but index 1 begins at the same moment and stands for
  // both.
  expect([0, 1000, 4999, 5000, 60_000].map(time => turnAt(turns, time))).toEqual([-1, 0, 0, 1, 3])
})
