import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'

/** Work that went on in the shell while the page was loaded again, which the page has yet to hear of. */
const session = vi.hoisted(() => {
  let hear = () => {}
  return {
    state: 'idle',
    stop: vi.fn(async () => {}),
    hear: () => hear(),
    setup: () =>
      new Promise<void>(resolve => {
        hear = () => {
          session.state = 'active'
          resolve()
        }
      }),
  }
})
const bridge = vi.hoisted(() => ({
  app: { focusMainWindow: vi.fn() },
  activeTask: {
    onCloseRequest: vi.fn(),
    confirmClose: vi.fn(),
    allowClose: vi.fn(),
    cancelClose: vi.fn(),
  },
}))
vi.mock('../../foundation/bridge', () => ({ desktopBridge: bridge, isDesktopApp: true }))
vi.mock('../../headset/feature', () => ({
  default: {
    setup: session.setup,
    task: { id: 'session', state: () => session.state, stop: session.stop },
  },
}))
for (const other of ['instant-answer', 'realtime', 'termbase', 'translate'])
  vi.doMock(`../../${other}/feature`, () => ({ default: {} }))

const { useCloseRequests } = await import('./close-requests')
const { stopLiveTasks, useFeatures } = await import('../features')
const { useRealtimeTaskExclusivity } = await import('../takeover')

beforeEach(() => {
  setActivePinia(createPinia())
  vi.clearAllMocks()
  session.state = 'idle'
})

/** Long enough for everything that doesn't wait for the session. */
const moment = () => new Promise(resolve => setTimeout(resolve, 50))
const setupBegins = async () => {
  void useFeatures().load()
  await moment()
}

it('asks before it ends a session that the page has only just heard of', async () => {
  await setupBegins()
  const closing = useCloseRequests()
  closing.listen()
  bridge.activeTask.onCloseRequest.mock.lastCall![0]()
  await moment()
  expect(bridge.activeTask.allowClose).not.toHaveBeenCalled()
  session.hear()
  await vi.waitFor(() => expect(closing.state).toBe('confirming'))
})

it('ends such a session when the user signs out, and asks before another task takes its place', async () => {
  await setupBegins()
  const ended = stopLiveTasks('logout')
  const takeover = useRealtimeTaskExclusivity('other').takeOver()
  await moment()
  session.hear()
  await ended
  expect(session.stop).toHaveBeenCalledWith('logout')
  expect(await Promise.race([takeover, moment()])).toBeUndefined()
})

it('starts nothing while it closes, and waits twelve seconds at most for what is being stored', async () => {
  await setupBegins()
  session.hear()
  session.state = 'idle'
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  await useFeatures().register({ save: () => new Promise(() => {}) })
  const closing = useCloseRequests()
  void closing.handleActiveTaskCloseConfirm()
  expect(await useRealtimeTaskExclusivity('session').takeOver()).toBe('declined')
  await vi.advanceTimersByTimeAsync(11_900)
  expect(bridge.activeTask.allowClose).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(100)
  expect(bridge.activeTask.allowClose).toHaveBeenCalled()
})
