import { expect, it, onTestFinished, vi } from 'vitest'
import type { HeadsetCommandDiagnostic } from './headset-command-queue'
import type { HeadsetSdkManager } from './headset-sdk'
import { HeadsetService } from './headset-service'

const OWNER = 'interpretation'
const device = { deviceId: 'buds', name: 'Buds' }

/** Earbuds whose calls end when the test says so. */
function create({ system = 'win32', load }: { system?: string; load?: () => never } = {}) {
  const calls: {
    name: string
    args: unknown[]
    end: (value?: unknown) => void
    fail: (error: Error) => void
    isEnded?: true
  }[] = []
  const handlers = new Map<string, (payload: unknown) => void>()
  const pending =
    (name: string) =>
    (...args: unknown[]) =>
      new Promise((end, fail) => calls.push({ name, args, end, fail }))
  const manager = {
    on: (event: string, handler: (payload: unknown) => void) => handlers.set(event, handler),
    getCapabilities: () => ({ platform: 'windows', opusAudio: true }),
    getSnapshot: () => ({ connectionState: 'connected' }),
    release: pending('release'),
    initialize: pending('initialize'),
    connect: pending('connect'),
    getBattery: pending('getBattery'),
    recorder: { start: pending('recorder.start'), stop: pending('recorder.stop') },
    player: { feed: pending('player.feed'), stopAll: pending('player.stopAll') },
  } as unknown as HeadsetSdkManager
  const loadSdk = vi.fn(load ?? (() => ({ default: { getBluetoothManager: () => manager } })))
  const service = new HeadsetService(system, loadSdk)
  const diagnostics: HeadsetCommandDiagnostic[] = []
  service.subscribeDiagnostic(diagnostic => diagnostics.push(diagnostic))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  return {
    service,
    loadSdk,
    diagnostics,
    emit: (event: string, payload: unknown) => handlers.get(event)?.(payload),
    names: () => calls.map(({ name }) => name),
    /** Ends the running call, or the one of that number, and lets the next one begin. */
    async end(value?: unknown, number?: number) {
      const running = () => calls.find(call => !call.isEnded)
      if (number === undefined) await vi.waitFor(() => expect(running()).toBeDefined())
      const call = number === undefined ? running() : calls[number]
      if (!call) return
      call.isEnded = true
      if (value instanceof Error) call.fail(value)
      else call.end(value)
      for (let n = 0; n < 10; n++) await undefined
    },
  }
}

const sound = { sessionId: 's', audioType: 'farEnd', data: new Uint8Array(40) } as const
const recorder = { sessionId: 's', mode: 'call', compressionRatio: '16:1' } as const

it('loads nothing where there are no earbuds, and says so', async () => {
  const { service, loadSdk } = create({ system: 'linux' })
  expect(await service.getCapabilities()).toMatchObject({ available: false, platform: 'linux' })
  expect(await service.getSnapshot()).toMatchObject({ bluetoothState: 'unsupported' })
  await expect(service.initialize()).rejects.toMatchObject({
    code: 'notImplemented',
    message: 'Bluetooth headset SDK is not available on linux',
    operation: 'initialize',
  })
  expect(loadSdk).not.toHaveBeenCalled()
})

it('tries again to load what could not be loaded, and tells everybody who waited', async () => {
  const { service, loadSdk } = create({
    load: () => {
      throw new Error('missing')
    },
  })
  const [queued, direct] = await Promise.allSettled([service.initialize(), service.getSnapshot()])
  const failure = { code: 'unknown', message: 'missing', operation: 'initialize' }
  expect([queued, direct]).toMatchObject([{ reason: failure }, { reason: failure }])
  expect(loadSdk).toHaveBeenCalledOnce()

  loadSdk.mockImplementation(() => ({}) as never)
  const message = 'Headset SDK does not export getBluetoothManager'
  await expect(service.getCapabilities()).rejects.toMatchObject({ message })
})

it('lets control overtake the sound that waits, and goes on after a failure', async () => {
  const { service, names, end, diagnostics } = create()
  const connected = service.connect('buds')
  for (let n = 0; n < 3; n++) service.feedPlayer(sound)
  const battery = service.getBattery()
  await end(device)
  expect(await connected).toEqual(device)
  const failure = expect(battery).rejects.toMatchObject({ code: 'radio' })
  await end(Object.assign(new Error('weak'), { code: 'radio' }))
  await failure
  for (let n = 0; n < 3; n++) await end()
  expect(names()).toEqual(['connect', 'getBattery', 'player.feed', 'player.feed', 'player.feed'])
  expect(diagnostics.map(({ operation, phase }) => `${operation} ${phase}`)).toEqual([
    'connect started',
    'connect succeeded',
    'getBattery started',
    'getBattery failed',
  ])
})

it('keeps others from the microphones while a session has them', async () => {
  const { service, names, end, diagnostics } = create()
  service.acquireSessionLease(OWNER)
  service.acquireSessionLease(OWNER)
  expect(() => service.acquireSessionLease('other')).toThrow(`owned by ${OWNER}`)
  service.releaseSessionLease('other')
  await expect(service.startRecorder(recorder)).rejects.toMatchObject({
    code: 'sessionConflict',
    message: `Headset media session is owned by ${OWNER}`,
    operation: 'startRecorder',
  })
  expect(diagnostics).toEqual([])

  const battery = service.getBattery()
  const late = service.feedPlayer(sound, OWNER)
  const stop = service.stopRecorder('s', OWNER)
  late.catch(() => {})
  service.releaseSessionLease(OWNER)
  await end()
  await battery
  await end()
  await stop
  await expect(late).rejects.toThrow('lease is no longer active')
  await expect(service.startRecorder(recorder, OWNER)).rejects.toThrow('no longer active')
  expect(names()).toEqual(['getBattery', 'recorder.stop'])
})

it('gives up a call that hangs, and closes microphones that open after that', async () => {
  vi.useFakeTimers()
  const { service, names, end } = create()
  const start = expect(service.startRecorder(recorder)).rejects.toMatchObject({
    code: 'timeout',
    operation: 'startRecorder',
  })
  const battery = service.getBattery()
  await vi.advanceTimersByTimeAsync(5000)
  await start
  vi.useRealTimers()
  await end({ leftBattery: 5 }, 1)
  expect(await battery).toEqual({ leftBattery: 5 })

  await end(undefined, 0)
  expect(names()).toEqual(['recorder.start', 'getBattery', 'recorder.stop'])
})

it('closes microphones that could not be closed, before they open again at the latest', async () => {
  const { service, names, end } = create()
  for (const sessionId of ['older', 'old']) {
    const stop = expect(service.stopRecorder(sessionId)).rejects.toThrow('busy')
    await end(new Error('busy'))
    await stop
  }
  const start = service.startRecorder(recorder)
  for (const _ of ['older', 'old', 'new']) await end()
  await start
  expect(names().slice(2)).toEqual(['recorder.stop', 'recorder.stop', 'recorder.start'])
  vi.useFakeTimers()
  const again = expect(service.stopRecorder('s')).rejects.toThrow('busy')
  await vi.advanceTimersByTimeAsync(0)
  void end(new Error('busy'))
  await vi.advanceTimersByTimeAsync(6000)
  await again
  expect(names().slice(5)).toEqual(['recorder.stop', 'recorder.stop'])
})

it('passes events on with readable errors, whichever listener fails', async () => {
  const { service, emit } = create()
  await service.getCapabilities()
  const heard = vi.fn()
  service.subscribeEvent(() => {
    throw new Error('listener')
  })
  const end = service.subscribeEvent(heard)
  const error = Object.assign(new Error('gone'), { code: 'radio', nativeCode: 7, secret: 1 })
  emit('deviceDisconnected', { deviceId: 'buds', error, more: true })
  emit('error', 'odd')
  end()
  emit('workStateChanged', { state: 4 })
  const record = { name: 'BluetoothManagerError', recoverable: false }
  expect(heard.mock.calls.flat()).toEqual([
    {
      event: 'deviceDisconnected',
      payload: {
        deviceId: 'buds',
        error: { ...record, code: 'radio', message: 'gone', nativeCode: 7 },
      },
    },
    { event: 'error', payload: { ...record, code: 'unknown', message: 'odd' } },
  ])
})

it('is released once and for good', async () => {
  const { service, names, end } = create()
  await service.getCapabilities()
  const released = service.release()
  expect(service.release()).toBe(released)
  await end()
  await released
  expect(names()).toEqual(['release'])
  await expect(service.getSnapshot()).rejects.toMatchObject({ code: 'released' })

  const unused = create()
  await unused.service.release()
  expect(unused.loadSdk).not.toHaveBeenCalled()
})
