import { defineStore } from 'pinia'
import { createHeadsetError, serializeHeadsetError } from '@/common/headset-error'
import type { BluetoothManagerError, HeadsetDevice, HeadsetEvent } from '@/shell/bridge/contract'
import { type DesktopBridge, desktopBridge } from '../../foundation/bridge'
import { type Turn, useLatestOnly } from '../../foundation/latest-only'
import { useAutoConnection } from './auto-connection'
import { type BusyFlag, useBusyFlags } from './busy'
import { useFirmwareCheck } from './firmware-check'
import { useHeadsetState } from './headset-state'
import { useQuestions } from './questions'
import { type RecorderStep, useRecorderActions } from './recorder-actions'

type HeadsetBridge = DesktopBridge['headset']

/** The earbuds as the main window knows them, and all that its pages can do with them. */
export const useHeadsetStore = defineStore('headset', () => {
  const state = useHeadsetState()
  const { known } = state
  const busy = useBusyFlags()
  const firmware = useFirmwareCheck(state)
  /** Results that a newer operation, or the loss of the connection, has overtaken count no more. */
  const operations = useLatestOnly()

  const bridge = desktopBridge?.headset
  let isInitialized = false
  let initializing: Promise<void> | undefined
  let unsubscribe: (() => void) | undefined

  function keepError(error: unknown, operation: string) {
    known.lastError.value = serializeHeadsetError(error, operation)
  }

  function refuse(code: string, message: string, operation: string): never {
    const error = createHeadsetError(code, message, operation)
    keepError(error, operation)
    throw error
  }

  /** For what can be overtaken: the latest one alone says how it went. */
  async function perform<Result>(
    operation: string,
    flag: BusyFlag,
    work: (turn: Turn) => Promise<Result>,
    onFailure?: () => void,
  ) {
    const turn = operations.begin()
    const release = busy.hold(flag)
    try {
      return await work(turn)
    } catch (error) {
      if (turn.isLatest) {
        onFailure?.()
        keepError(error, operation)
      }
      throw error
    } finally {
      release()
    }
  }

  function initialize() {
    if (isInitialized) return Promise.resolve()
    if (initializing) return initializing
    const own = start().finally(() => {
      if (initializing === own) initializing = undefined
    })
    initializing = own
    return own
  }

  async function start() {
    if (!bridge) {
      state.markUnsupported(desktopBridge?.platform ?? 'unknown')
      isInitialized = true
      return
    }
    await perform('initialize', 'initialize', async turn => {
      unsubscribe ??= bridge.onEvent(handleEvent)
      const capabilities = await bridge.getCapabilities()
      if (!turn.isLatest) return
      known.capabilities.value = capabilities
      if (!capabilities.available) {
        state.markUnsupported(capabilities.platform)
        isInitialized = true
        return
      }
      const bluetoothState = await bridge.initialize()
      if (!turn.isLatest) return
      known.bluetoothState.value = bluetoothState
      const snapshot = await bridge.getSnapshot()
      if (!turn.isLatest) return
      state.applySnapshot(snapshot)
      void firmware.check()
      const devices = await bridge.refresh()
      if (!turn.isLatest) return
      known.devices.value = devices
      isInitialized = true
    })
  }

  /** The bridge, where it can reach earbuds at all. */
  async function ready() {
    await initialize()
    return known.isSupported.value ? bridge : undefined
  }

  async function refresh(): Promise<HeadsetDevice[]> {
    const headset = await ready()
    if (!headset) return []
    if (busy.isAny('refresh', 'connect', 'disconnect', 'recorder'))
      refuse('invalidState', 'Another headset operation is in progress', 'refresh')
    return perform('refresh', 'refresh', async turn => {
      const devices = await headset.refresh()
      if (turn.isLatest) known.devices.value = devices
      return devices
    })
  }

  function refuseWhileConnecting(operation: string) {
    if (busy.isAny('connect', 'disconnect', 'recorder'))
      refuse('invalidState', 'Another connection operation is in progress', operation)
  }

  async function connect(deviceId?: string) {
    const headset = await ready()
    if (!headset) return
    refuseWhileConnecting('connect')
    return perform(
      'connect',
      'connect',
      async turn => {
        known.connectionState.value = 'connecting'
        const device = await headset.connect(deviceId)
        if (!turn.isLatest) return device
        state.becomeConnected(device)
        known.hasConnectedBefore.value = true
        await synchronize(headset, turn)
        return device
      },
      () => {
        known.connectionState.value = 'failed'
      },
    )
  }

  /** Connected earbuds that don't tell all about themselves are connected all the same. */
  async function synchronize(headset: HeadsetBridge, turn: Turn) {
    const failures: unknown[] = []
    /** At once: what the earbuds tell from then on is newer. */
    const apply = async <Value>(answer: Promise<Value>, take: (value: Value) => void) => {
      try {
        const value = await answer
        if (turn.isLatest) take(value)
      } catch (error) {
        failures.push(error)
      }
    }
    await apply(headset.getSnapshot(), state.applySnapshot)
    await apply(headset.getDeviceInfo(), info => {
      known.deviceInfo.value = info
    })
    await apply(headset.getWorkState(), state.setWorkState)
    if (!turn.isLatest) return
    void firmware.check()
    if (failures.length > 0) keepError(failures[0], 'syncConnectedState')
  }

  async function disconnect() {
    const headset = await ready()
    if (!headset) return
    refuseWhileConnecting('disconnect')
    await perform(
      'disconnect',
      'disconnect',
      async turn => {
        known.connectionState.value = 'disconnecting'
        await headset.disconnect()
        if (turn.isLatest) forgetConnection()
      },
      () => {
        known.connectionState.value = 'failed'
      },
    )
  }

  function forgetConnection() {
    state.resetConnectionState()
    firmware.forget()
  }

  async function connected(operation: string) {
    const headset = await ready()
    if (!headset) {
      const message = 'Bluetooth headset capability is unavailable on this platform'
      return refuse('unsupportedFeature', message, operation)
    }
    if (!known.isConnected.value) refuse('invalidState', 'Headset is not connected', operation)
    return headset
  }

  const questions = useQuestions(state, { connected, keepError, onDeviceInfo: firmware.check })

  async function runRecorder({ operation, refusal, during, call, after }: RecorderStep) {
    const { recorder } = await connected(operation)
    const refused = refusal()
    if (refused) refuse(...refused, operation)
    const session = known.recorder
    await perform(
      operation,
      'recorder',
      async turn => {
        session.value = during(session.value)
        await call(recorder)
        if (turn.isLatest) session.value = after(session.value)
      },
      () => {
        session.value = { ...session.value, state: 'failed' }
      },
    )
  }

  const recorderActions = useRecorderActions(state, () => busy.loading.recorder, runRecorder)

  const autoConnection = useAutoConnection(state, {
    initialize,
    refresh,
    connect,
    getDeviceInfo: questions.getDeviceInfo,
    isBusy: () => busy.isAny('connect', 'disconnect', 'recorder'),
  })

  /** Earbuds may also tell that they are not connected before they ever were: that overtakes nothing. */
  function handleLoss(lastState: string) {
    if (['connecting', 'connected', 'disconnecting'].includes(lastState)) operations.cancel()
    busy.clear('connect', 'disconnect', 'recorder')
    autoConnection.handleLoss()
  }

  function handleConnectionState(connectionState: string) {
    const lastState = known.connectionState.value
    known.connectionState.value = connectionState
    if (connectionState === 'connected') return autoConnection.handleConnected()
    state.forgetDetails()
    firmware.forget()
    if (connectionState !== 'disconnected') return
    known.recorder.value = { state: 'idle' }
    handleLoss(lastState)
  }

  function handleDisconnection(error?: BluetoothManagerError) {
    const lastState = known.connectionState.value
    if (error) known.lastError.value = error
    forgetConnection()
    handleLoss(lastState)
  }

  function handleRecorderState(sessionId: string, next: string) {
    const session = known.recorder.value
    if (session.sessionId && session.sessionId !== sessionId) return
    if (next === 'idle' && !busy.loading.recorder) known.recorder.value = { state: 'idle' }
    else if (session.sessionId || next === 'idle')
      known.recorder.value = { ...session, state: next }
    else known.recorder.value = { state: next, sessionId }
  }

  function handleEvent({ event, payload }: HeadsetEvent) {
    switch (event) {
      case 'bluetoothStateChanged':
        known.bluetoothState.value = payload
        if (payload === 'poweredOn') autoConnection.schedule(0)
        break
      case 'connectionStateChanged':
        handleConnectionState(payload)
        break
      case 'deviceConnected':
        state.becomeConnected(payload)
        autoConnection.handleConnected()
        break
      case 'deviceReconnectAvailable':
        void autoConnection.handleReconnectAvailable(payload)
        break
      case 'deviceDisconnected':
        handleDisconnection(payload.error)
        break
      case 'deviceInfoChanged':
        state.mergeDeviceInfo(payload)
        void firmware.check()
        break
      case 'voiceWakeup':
        known.lastVoiceWakeup.value = payload
        break
      case 'deviceKey':
        known.lastDeviceKey.value = payload
        break
      case 'workStateChanged':
        state.setWorkState(payload)
        break
      case 'recorderStateChanged':
        handleRecorderState(payload.sessionId, payload.state)
        break
      case 'droppedFrames':
        known.droppedFrames.value = payload.total
        break
      case 'error':
        known.lastError.value = payload
        break
    }
  }

  function dispose() {
    autoConnection.stop()
    operations.cancel()
    isInitialized = false
    initializing = undefined
    busy.clearAll()
    unsubscribe?.()
    unsubscribe = undefined
    known.recorder.value = { state: 'idle' }
  }

  return {
    ...known,
    firmwareUpdateInfo: firmware.firmwareUpdateInfo,
    loading: busy.loading,
    startAutoConnect() {
      // Nobody could ask while nobody was signed in.
      void firmware.check()
      autoConnection.start()
    },
    stopAutoConnect: autoConnection.stop,
    initialize,
    refresh,
    connect,
    disconnect,
    ...questions,
    ...recorderActions,
    clearError: () => {
      known.lastError.value = undefined
    },
    dispose,
  }
})
