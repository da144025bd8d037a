import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import type { LiveTask } from './features'

vi.mock('../foundation/bridge', () => ({ desktopBridge: undefined, isDesktopApp: false }))
for (const feature of ['headset', 'instant-answer', 'realtime', 'termbase', 'translate'])
  vi.doMock(`../${feature}/feature`, () => ({ default: {} }))

const { stopLiveTasks, useFeatures } = await import('./features')
const { useRealtimeTaskExclusivity, useTakeoverDialog } = await import('./takeover')

let end: () => void

beforeEach(() => {
  setActivePinia(createPinia())
  let state: ReturnType<LiveTask['state']> = 'active'
  const ending = new Promise<void>(resolve => {
    end = () => {
      state = 'idle'
      resolve()
    }
  })
  const task = { id: 'slow', state: () => state, stop: () => ending }
  void useFeatures().register({ task })
})

async function agree(takeover: Promise<unknown>) {
  const dialog = useTakeoverDialog()
  await vi.waitFor(() => expect(dialog.visible).toBe(true))
  dialog.answer(true)
  await Promise.race([takeover, Promise.resolve()])
}

it('starts once, however often the user clicks while the other task ends', async () => {
  const { takeOver, isTakingOver } = useRealtimeTaskExclusivity('next')
  const first = takeOver()
  await agree(first)
  await vi.waitFor(() => expect(isTakingOver.value).toBe(true))
  expect(await takeOver()).toBe('declined')
  end()
  expect(await first).toBe('ended')
  expect(isTakingOver.value).toBe(false)
})

it.each([
  ['the user signs out', () => void stopLiveTasks('logout')],
  ['a later one takes its place', () => agree(useRealtimeTaskExclusivity('later').takeOver())],
])('starts nothing when %s while the other task ends', async (_, happen) => {
  const first = useRealtimeTaskExclusivity('next').takeOver()
  await agree(first)
  await happen()
  end()
  expect(await first).toBe('declined')
})
