// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import type { HeadsetEvent } from '@/shell/bridge/contract'

const device = { deviceId: 'buds', name: 'Buds' }
const info = {
  caseSerialNumber: 'case',
  firmwareVersion: '1.0',
  leftState: 'connected',
  rightState: 'unknow',
  leftBattery: 70,
  rightBattery: 60,
}

/** Earbuds that answer at once, unless a test lets a call wait. */
const shell = vi.hoisted(() => {
  const listeners = new Set<(event: never) => void>()
  return {
    platform: 'win32',
    headset: {
      getCapabilities: vi.fn(),
      initialize: vi.fn(),
      getSnapshot: vi.fn(),
      refresh: vi.fn(),
      connect: vi.fn(),
      disconnect: vi.fn(),
      getDeviceInfo: vi.fn(),
      getBattery: vi.fn(),
      getWorkState: vi.fn(),
      recorder: { start: vi.fn(), pause: vi.fn(), resume: vi.fn(), stop: vi.fn() },
      onEvent(listener: (event: never) => void) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    },
    listeners,
  }
})
vi.mock('../../foundation/bridge', () => ({ desktopBridge: shell, isDesktopApp: true }))
const user = reactive({ isLoggedIn: true })
vi.mock('../../foundation/user-store', () => ({ useUserStore: () => user }))
const check = vi.hoisted(() => vi.fn())
vi.mock('../devices/api', () => ({ checkHardWareFirmwareVersion: check }))

const { useHeadsetStore } = await import('./headset-store')
const { useGlobalNotificationStore } = await import('../../app/notices/notification-store')

const { headset } = shell
const emit = (event: HeadsetEvent['event'], payload: unknown) => {
  for (const listener of shell.listeners) listener({ event, payload } as never)
}
const settled = () => vi.advanceTimersByTimeAsync(0)
const RETRY = 5000

function later<Value>() {
  let resolve: (value: Value) => void = () => {}
  const promise = new Promise<Value>(end => {
    resolve = end
  })
  return { promise, resolve }
}

/** What the earbuds tell when they connect or are lost, beside the answers to the calls. */
function arrive() {
  emit('connectionStateChanged', 'connected')
  emit('deviceConnected', device)
  return device
}
function leave() {
  emit('connectionStateChanged', 'disconnected')
  emit('deviceDisconnected', { deviceId: device.deviceId })
}

function create() {
  const store = useHeadsetStore()
  const notices = useGlobalNotificationStore()
  return {
    store,
    notices,
    shown: vi.spyOn(notices, 'showHeadsetMode'),
    lost: vi.spyOn(notices, 'showReconnecting'),
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  shell.listeners.clear()
  setActivePinia(createPinia())
  user.isLoggedIn = true
  headset.getCapabilities.mockResolvedValue({ available: true, platform: 'win32' })
  headset.initialize.mockResolvedValue('poweredOn')
  headset.getSnapshot.mockResolvedValue({
    bluetoothState: 'poweredOn',
    connectionState: 'disconnected',
    transportInfo: {},
    recorderState: 'idle',
  })
  headset.refresh.mockResolvedValue([device, { deviceId: 'others', name: 'Others' }])
  headset.connect.mockImplementation(async () => {
    headset.getSnapshot.mockResolvedValue({
      bluetoothState: 'poweredOn',
      connectionState: 'connected',
      connectedDevice: device,
      transportInfo: {},
      recorderState: 'idle',
    })
    return arrive()
  })
  headset.getDeviceInfo.mockResolvedValue(info)
  headset.getWorkState.mockResolvedValue({ state: 4 })
  check.mockResolvedValue({ needUpdate: true })
  return () => vi.useRealTimers()
})

describe('connects by itself', () => {
  it('tries until earbuds are there, and says once that they are', async () => {
    headset.refresh.mockResolvedValue([])
    const { store, shown } = create()
    store.startAutoConnect()
    await vi.advanceTimersByTimeAsync(2 * RETRY)
    expect(store.isConnected).toBe(false)
    headset.refresh.mockResolvedValue([device])
    await vi.advanceTimersByTimeAsync(RETRY)
    expect(headset.connect).toHaveBeenCalledExactlyOnceWith('buds')
    expect(store).toMatchObject({
      isConnected: true,
      isLeftEarConnected: true,
      isRightEarConnected: false,
      firmwareUpdateInfo: { needUpdate: true },
    })
    await vi.advanceTimersByTimeAsync(10 * RETRY)
    expect(headset.connect).toHaveBeenCalledOnce()
    expect(shown).toHaveBeenCalledExactlyOnceWith({ leftBattery: 70, rightBattery: 60 })
    expect(check).toHaveBeenCalledExactlyOnceWith('case', '1.0')
  })

  it('takes no harm from earbuds that tell at their start that they are not connected', async () => {
    headset.initialize.mockImplementation(async () => {
      emit('connectionStateChanged', 'disconnected')
      return 'poweredOn'
    })
    const { store, lost } = create()
    store.startAutoConnect()
    await settled()
    expect(store.isConnected).toBe(true)
    expect(lost).not.toHaveBeenCalled()
  })

  it('begins at once when Bluetooth is switched on', async () => {
    headset.initialize.mockResolvedValue('poweredOff')
    headset.getSnapshot.mockResolvedValueOnce({
      bluetoothState: 'poweredOff',
      connectionState: 'disconnected',
      recorderState: 'idle',
    })
    const { store } = create()
    store.startAutoConnect()
    await settled()
    expect(headset.refresh).toHaveBeenCalledOnce()
    emit('bluetoothStateChanged', 'poweredOn')
    await settled()
    expect(store.isConnected).toBe(true)
  })

  it('tells of a loss once and of the return once', async () => {
    const { store, shown, lost } = create()
    store.startAutoConnect()
    await settled()
    for (let n = 1; n < 4; n++) {
      leave()
      expect(store).toMatchObject({ isConnected: false, deviceInfo: undefined })
      expect(lost).toHaveBeenCalledTimes(n)
      emit('deviceReconnectAvailable', device)
      emit('deviceReconnectAvailable', device)
      await settled()
      expect(store.isConnected).toBe(true)
      expect(shown).toHaveBeenCalledTimes(n + 1)
    }
    expect(headset.connect).toHaveBeenCalledTimes(4)
  })

  it('looks again for lost earbuds that could not be connected when they came back', async () => {
    const { store, notices } = create()
    store.startAutoConnect()
    await settled()
    leave()
    headset.connect.mockRejectedValueOnce(new Error('busy'))
    emit('deviceReconnectAvailable', device)
    await settled()
    expect(notices).toMatchObject({ visible: true, type: 'headset-reconnecting' })
    await vi.advanceTimersByTimeAsync(RETRY)
    expect(store.isConnected).toBe(true)
    expect(notices).toMatchObject({ visible: true, type: 'headset-mode' })
  })

  it('looks again for earbuds that were lost and came back while they were being connected', async () => {
    const { store } = create()
    store.startAutoConnect()
    await settled()
    leave()
    const workState = later<object>()
    headset.getWorkState.mockReturnValueOnce(workState.promise)
    emit('deviceReconnectAvailable', device)
    await settled()
    leave()
    emit('deviceReconnectAvailable', device)
    workState.resolve({ state: 4 })
    await vi.advanceTimersByTimeAsync(RETRY)
    expect(store.isConnected).toBe(true)
  })

  it('says that earbuds are back that do not tell about themselves at once, and asks them again', async () => {
    const { store, notices } = create()
    store.startAutoConnect()
    await settled()
    leave()
    expect(notices).toMatchObject({ visible: true, type: 'headset-reconnecting' })
    headset.getDeviceInfo.mockRejectedValueOnce(new Error('busy'))
    arrive()
    await settled()
    expect(notices.type).toBe('headset-mode')
    await vi.advanceTimersByTimeAsync(RETRY)
    expect(store.isLeftEarConnected).toBe(true)
  })

  it('tells of a loss and of the return also after earbuds that did not answer', async () => {
    const { store, notices } = create()
    store.startAutoConnect()
    await settled()
    leave()
    headset.getDeviceInfo.mockRejectedValueOnce(new Error('busy'))
    arrive()
    await settled()
    leave()
    expect(notices.type).toBe('headset-reconnecting')
    await vi.advanceTimersByTimeAsync(RETRY)
    expect(notices.type).toBe('headset-mode')
  })

  it('looks again for earbuds that were lost while another user signed in', async () => {
    const { store } = create()
    store.startAutoConnect()
    await settled()
    leave()
    const workState = later<object>()
    headset.getWorkState.mockReturnValueOnce(workState.promise)
    emit('deviceReconnectAvailable', device)
    store.startAutoConnect()
    await settled()
    leave()
    emit('deviceReconnectAvailable', device)
    workState.resolve({ state: 4 })
    await vi.advanceTimersByTimeAsync(RETRY)
    expect(store.isConnected).toBe(true)
  })

  it('stops with the login, and begins anew when the next one follows during an attempt', async () => {
    const answer = later<(typeof device)[]>()
    headset.refresh.mockResolvedValueOnce([]).mockReturnValueOnce(answer.promise)
    const { store, notices, shown } = create()
    store.startAutoConnect()
    await settled()
    store.stopAutoConnect()
    store.startAutoConnect()
    answer.resolve([device])
    await settled()
    expect(store.isConnected).toBe(true)
    expect(shown).toHaveBeenCalledOnce()

    store.stopAutoConnect()
    expect(notices.visible).toBe(false)
    leave()
    await vi.advanceTimersByTimeAsync(2 * RETRY)
    expect(headset.connect).toHaveBeenCalledOnce()
    expect(notices.visible).toBe(false)
  })

  it('tries nothing more where there can be no earbuds', async () => {
    headset.getCapabilities.mockResolvedValue({ available: false, platform: 'linux' })
    const { store } = create()
    store.startAutoConnect()
    await vi.advanceTimersByTimeAsync(3 * RETRY)
    expect(store).toMatchObject({ isSupported: false, bluetoothState: 'unsupported' })
    expect(headset.getCapabilities).toHaveBeenCalledOnce()
    expect(headset.initialize).not.toHaveBeenCalled()
    await expect(store.getBattery()).rejects.toMatchObject({ code: 'unsupportedFeature' })
  })
})

describe('what comes too late', () => {
  it('changes nothing, and leaves nothing busy', async () => {
    const { store } = create()
    await store.initialize()
    const found = later<(typeof device)[]>()
    headset.refresh.mockReturnValueOnce(found.promise)
    const refreshing = store.refresh()
    await settled()
    await store.connect('buds')
    found.resolve([])
    expect(await refreshing).toEqual([])
    expect(store.connectedDevice).toEqual(device)
    expect(store.loading.refresh).toBe(false)

    const battery = later<object>()
    headset.getBattery.mockReturnValueOnce(battery.promise)
    const asking = store.getBattery()
    const start = later<void>()
    headset.recorder.start.mockReturnValueOnce(start.promise)
    const options = { sessionId: 's', mode: 'call', compressionRatio: '16:1' } as const
    const recording = store.startRecorder(options)
    await settled()
    expect(store.recorder.state).toBe('starting')
    leave()
    battery.resolve({ leftBattery: 5 })
    start.resolve()
    await Promise.all([asking, recording])
    expect(store).toMatchObject({ deviceInfo: undefined, recorder: { state: 'idle' } })
    expect(Object.values(store.loading)).not.toContain(true)
  })

  it('does not take away again an earbud that joins while the first one is being asked', async () => {
    const { store } = create()
    const workState = later<object>()
    headset.getWorkState.mockReturnValueOnce(workState.promise)
    const connecting = store.connect('buds')
    await settled()
    emit('deviceInfoChanged', { rightState: 'connected' })
    workState.resolve({ state: 4 })
    await connecting
    expect(store.isRightEarConnected).toBe(true)
  })
})

it('guards the recorder’s session', async () => {
  const { store } = create()
  await store.connect()
  const session = { sessionId: 's', mode: 'call', recordTime: 0 } as const
  await expect(store.stopRecorder('s')).rejects.toMatchObject({ code: 'sessionConflict' })
  await store.startRecorder({ ...session, compressionRatio: '16:1' })
  await expect(store.pauseRecorder({ ...session, mode: 'dialog' })).rejects.toThrow(
    'Recorder mode does not match the active session',
  )
  expect(store.lastError).toMatchObject({ code: 'sessionConflict', operation: 'pauseRecorder' })
  emit('recorderStateChanged', { sessionId: 'other', state: 'idle' })
  emit('recorderStateChanged', { sessionId: 's', state: 'interrupted' })
  await store.resumeRecorder(session)
  expect(store.recorder).toMatchObject({ state: 'recording', sessionId: 's' })
  await store.stopRecorder('s')
  expect(store.hasActiveRecorderSession).toBe(false)
})
