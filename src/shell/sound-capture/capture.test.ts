import { beforeEach, expect, it, vi } from 'vitest'

const addon = vi.hoisted(() => ({
  initialize: vi.fn(),
  start: vi.fn((_source: object, _onSound: (pcm: Uint8Array) => void) => 0),
  stop: vi.fn(),
  restoreDevices: vi.fn(),
  release: vi.fn(),
}))
const load = vi.hoisted(() => vi.fn(() => addon))
vi.mock('./capture-module', () => ({ loadNativeAddon: load }))
vi.mock('../log-file', () => ({ logFolder: () => '' }))
vi.mock('./audio-device-manager', () => ({}))

let capture: typeof import('./capture')
const source = { recordType: 1, inputDevice: '', outputDevice: '' } as const
const sound = new Uint8Array(2)
/** What the module hears goes to its last listener. */
const hear = () => addon.start.mock.lastCall![1](sound)

beforeEach(async () => {
  vi.resetModules()
  vi.resetAllMocks()
  addon.start.mockReturnValue(0)
  load.mockReturnValue(addon)
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockReturnValue(undefined)
  vi.useFakeTimers()
  capture = await import('./capture')
  return () => vi.useRealTimers()
})

it('ends only the capture that is told to', async () => {
  const first = capture.startCapture(source, () => {})
  expect(() => capture.startCapture(source, () => {})).toThrow(
    expect.objectContaining({ reason: 'busy' }),
  )
  await first.stop()
  const listener = vi.fn()
  const second = capture.startCapture(source, listener)
  await first.stop()
  hear()
  expect(listener).toHaveBeenCalledOnce()
  expect(addon.stop).toHaveBeenCalledOnce()
  await second.stop()
  hear()
  expect(listener).toHaveBeenCalledOnce()
})

it('tries again to stop, lets nobody begin before that, and says so when it stays', async () => {
  const fail = () => {
    throw new Error('busy')
  }
  const first = capture.startCapture(source, () => {})
  addon.stop.mockImplementationOnce(fail)
  const stopped = first.stop()
  await vi.advanceTimersByTimeAsync(200)
  await stopped
  expect(addon.stop).toHaveBeenCalledTimes(2)

  const second = capture.startCapture(source, () => {})
  addon.stop.mockImplementation(fail)
  const held = expect(second.stop()).rejects.toMatchObject({ reason: 'held' })
  expect(() => capture.startCapture(source, () => {})).toThrow(
    expect.objectContaining({ reason: 'held' }),
  )
  await vi.advanceTimersByTimeAsync(10_000)
  await held
  addon.stop.mockReset()
  const third = capture.startCapture(source, () => {})
  expect(addon.stop).toHaveBeenCalledOnce()

  addon.stop.mockImplementation(fail)
  third.stop().catch(() => {})
  await vi.advanceTimersByTimeAsync(60_000)
  addon.stop.mockReset()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(addon.stop).toHaveBeenCalledOnce()
})

it('goes on after a pause that the module refuses', () => {
  const listener = vi.fn()
  const paused = capture.startCapture(source, listener)
  addon.stop.mockImplementationOnce(() => {
    throw new Error('busy')
  })
  expect(paused.pause).toThrow('busy')
  hear()
  expect(listener).toHaveBeenCalledOnce()
  paused.pause()
  hear()
  expect(listener).toHaveBeenCalledOnce()
  capture.startCapture(source, listener)
})

it('tells a missing module from one that refuses, and closes what a refused start may have opened', () => {
  load.mockImplementationOnce(() => {
    throw new Error('not found')
  })
  expect(capture.isCaptureAvailable()).toBe(false)
  addon.start.mockReturnValueOnce(7)
  expect(() => capture.startCapture(source, () => {})).toThrow(
    expect.objectContaining({ reason: 'refused', code: 7 }),
  )
  expect(addon.stop).toHaveBeenCalledOnce()
  expect(addon.initialize).toHaveBeenCalledOnce()
})
