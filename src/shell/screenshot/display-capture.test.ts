import { expect, it, vi } from 'vitest'
import { captureAllDisplays } from './display-capture'

const display = vi.hoisted(() => ({ id: 1, bounds: {}, size: {}, scaleFactor: 1 }))
vi.mock('electron', () => ({
  app: {},
  screen: { getAllDisplays: () => [display] },
  desktopCapturer: { getSources: () => new Promise(() => {}) },
}))

it('gives up a system that does not answer', async () => {
  vi.useFakeTimers()
  const failure = expect(captureAllDisplays()).rejects.toThrow('not captured in time')
  await vi.advanceTimersByTimeAsync(10_000)
  await failure
})
