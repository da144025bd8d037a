import { computed, ref, shallowRef } from 'vue'
import { isEarbudConnected } from '@/common/earbud'
import type {
  BluetoothManagerError,
  HeadsetCapabilities,
  HeadsetDevice,
  HeadsetDeviceInfo,
  HeadsetSideSoundState,
  HeadsetSnapshot,
  HeadsetSoundSwitchState,
  HeadsetWorkState,
} from '@/shell/bridge/contract'

/** A recording with the earbuds, whoever began it. */
export interface RecorderSession {
  /** A state of the earbuds' recorder, or "starting", "pausing", "resuming", "stopping", "failed". */
  state: string
  sessionId?: string
  mode?: string
  compressionRatio?: string
}

/** What the main window knows of the earbuds. */
export function useHeadsetState() {
  const capabilities = shallowRef<HeadsetCapabilities>()
  const bluetoothState = ref('unknown')
  const connectionState = ref('uninitialized')
  const snapshot = shallowRef<HeadsetSnapshot>()
  const devices = shallowRef<HeadsetDevice[]>([])
  const currentDeviceId = ref<string>()
  /** Since the window opened. */
  const hasConnectedBefore = ref(false)
  const deviceInfo = shallowRef<HeadsetDeviceInfo>()
  const workState = shallowRef<HeadsetWorkState>()
  const soundSwitchState = shallowRef<HeadsetSoundSwitchState>()
  const originalSideSoundState = shallowRef<HeadsetSideSoundState>()
  const lastVoiceWakeup = shallowRef<unknown>()
  const lastDeviceKey = shallowRef<unknown>()
  const droppedFrames = ref(0)
  const recorder = shallowRef<RecorderSession>({ state: 'idle' })
  const lastError = shallowRef<BluetoothManagerError>()

  const isSupported = computed(() => capabilities.value?.available === true)
  const isConnected = computed(
    () => connectionState.value === 'connected' && currentDeviceId.value !== undefined,
  )
  const connectedDevice = computed(() =>
    devices.value.find(({ deviceId }) => deviceId === currentDeviceId.value),
  )
  const isConnectedEar = (side: 'leftState' | 'rightState') =>
    isConnected.value && !!deviceInfo.value && isEarbudConnected(deviceInfo.value[side])
  const isLeftEarConnected = computed(() => isConnectedEar('leftState'))
  const isRightEarConnected = computed(() => isConnectedEar('rightState'))
  const hasActiveRecorderSession = computed(
    () => recorder.value.sessionId !== undefined && recorder.value.state !== 'idle',
  )

  function upsertDevice(device: HeadsetDevice) {
    const isKnown = devices.value.some(({ deviceId }) => deviceId === device.deviceId)
    devices.value = isKnown
      ? devices.value.map(known => (known.deviceId === device.deviceId ? device : known))
      : [...devices.value, device]
  }

  function becomeConnected(device: HeadsetDevice) {
    upsertDevice(device)
    currentDeviceId.value = device.deviceId
    connectionState.value = 'connected'
  }

  function mergeDeviceInfo(part: HeadsetDeviceInfo) {
    deviceInfo.value = { ...deviceInfo.value, ...part }
    if (snapshot.value) snapshot.value = { ...snapshot.value, deviceInfo: deviceInfo.value }
  }

  function setWorkState(state: HeadsetWorkState) {
    workState.value = state
    if (snapshot.value) snapshot.value = { ...snapshot.value, workState: state }
  }

  function applySnapshot(next: HeadsetSnapshot) {
    snapshot.value = next
    bluetoothState.value = next.bluetoothState
    connectionState.value = next.connectionState
    const connected = next.connectionState === 'connected'
    if (connected) hasConnectedBefore.value = true

    if (next.connectedDevice) {
      upsertDevice(next.connectedDevice)
      currentDeviceId.value = next.connectedDevice.deviceId
    } else if (!connected) currentDeviceId.value = undefined

    if (next.deviceInfo) deviceInfo.value = next.deviceInfo
    else if (!connected) forgetDetails()
    if (next.workState) workState.value = next.workState
    applyRecorder(next)
  }

  function applyRecorder({ recorderState: state, activeSessionId: sessionId }: HeadsetSnapshot) {
    if (sessionId && sessionId !== recorder.value.sessionId) recorder.value = { state, sessionId }
    else if (!sessionId && state === 'idle') recorder.value = { state }
    else recorder.value = { ...recorder.value, state }
  }

  /** What only connected earbuds tell. */
  function forgetDetails() {
    deviceInfo.value = undefined
    workState.value = undefined
    soundSwitchState.value = undefined
    originalSideSoundState.value = undefined
  }

  function resetConnectionState() {
    forgetDetails()
    currentDeviceId.value = undefined
    lastVoiceWakeup.value = undefined
    lastDeviceKey.value = undefined
    droppedFrames.value = 0
    recorder.value = { state: 'idle' }
    if (snapshot.value) {
      const { bluetoothState, transportInfo } = snapshot.value
      snapshot.value = {
        bluetoothState,
        transportInfo,
        connectionState: 'disconnected',
        recorderState: 'idle',
      }
    }
    connectionState.value = 'disconnected'
  }

  function markUnsupported(platform: string) {
    capabilities.value = {
      available: false,
      platform,
      automaticReconnect: false,
      systemConnectedDeviceLookup: false,
      recorderPauseResume: false,
      opusAudio: false,
    }
    bluetoothState.value = 'unsupported'
    snapshot.value = undefined
    devices.value = []
    resetConnectionState()
    connectionState.value = 'uninitialized'
  }

  return {
    known: {
      capabilities,
      bluetoothState,
      connectionState,
      snapshot,
      devices,
      currentDeviceId,
      hasConnectedBefore,
      deviceInfo,
      workState,
      soundSwitchState,
      originalSideSoundState,
      lastVoiceWakeup,
      lastDeviceKey,
      droppedFrames,
      recorder,
      lastError,
      isSupported,
      isConnected,
      connectedDevice,
      isLeftEarConnected,
      isRightEarConnected,
      hasActiveRecorderSession,
    },
    upsertDevice,
    becomeConnected,
    mergeDeviceInfo,
    setWorkState,
    applySnapshot,
    forgetDetails,
    resetConnectionState,
    markUnsupported,
  }
}

export type HeadsetState = ReturnType<typeof useHeadsetState>
