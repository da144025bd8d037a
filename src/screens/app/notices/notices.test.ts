// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toPercentage } from '../../foundation/battery'
import { useGlobalNotificationStore } from './notification-store'

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

it('hides the connected notice 3 s after it was last shown', () => {
  const notice = useGlobalNotificationStore()
  notice.showHeadsetMode()
  vi.advanceTimersByTime(2000)
  notice.showHeadsetMode()
  vi.advanceTimersByTime(2999)
  expect(notice.visible).toBe(true)
  vi.advanceTimersByTime(1)
  expect(notice.visible).toBe(false)
})

it('keeps the reconnecting notice, also when it replaces one that would have gone', () => {
  const notice = useGlobalNotificationStore()
  notice.showHeadsetMode()
  notice.showReconnecting()
  vi.advanceTimersByTime(60_000)
  expect(notice.visible).toBe(true)
})

it.each([
  [29.6, 30],
  [29.4, 29],
  [140, 100],
  [-5, 0],
  [Number.NaN, undefined],
  ['80', undefined],
])('shows the battery level %s as %s', (level, shown) => expect(toPercentage(level)).toBe(shown))
