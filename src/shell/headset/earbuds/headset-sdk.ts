/** The package that drives the earbuds over Bluetooth, as far as the application uses it. */
import type {
  HeadsetCapabilities,
  HeadsetDataFrame,
  HeadsetDevice,
  HeadsetDeviceInfo,
  HeadsetEvent,
  HeadsetPlayerFeedOptions,
  HeadsetPlayerOptions,
  HeadsetRecorderPauseOptions,
  HeadsetRecorderResumeOptions,
  HeadsetRecorderStartOptions,
  HeadsetSideSoundState,
  HeadsetSnapshot,
  HeadsetSoundSwitchState,
  HeadsetWorkState,
} from '../../bridge/contract'

export const HEADSET_SDK = '@zentriq/headset-sdk'

type Awaitable<Value> = Value | Promise<Value>
type SdkEvent = HeadsetEvent['event'] | 'data'

/** A call fails by throwing or by a rejected promise. */
export interface HeadsetSdkManager {
  on(event: 'data', handler: (frame: HeadsetDataFrame) => void): unknown
  on(event: SdkEvent, handler: (payload: unknown) => void): unknown
  getCapabilities(): Partial<HeadsetCapabilities>
  getSnapshot(): Awaitable<HeadsetSnapshot>
  initialize(): Awaitable<string>
  refresh(): Awaitable<HeadsetDevice[]>
  connect(deviceId?: string): Awaitable<HeadsetDevice>
  disconnect(): Awaitable<void>
  getDeviceInfo(): Awaitable<HeadsetDeviceInfo>
  getSystemInfo(): Awaitable<HeadsetDeviceInfo>
  getVersion(): Awaitable<HeadsetDeviceInfo>
  getBattery(): Awaitable<HeadsetDeviceInfo>
  getDeviceState(): Awaitable<HeadsetDeviceInfo>
  getWorkState(): Awaitable<HeadsetWorkState>
  setOriginalSoundEnabled(enabled: boolean): Awaitable<void>
  setTranslatedSoundEnabled(enabled: boolean): Awaitable<void>
  getSoundSwitchState(): Awaitable<HeadsetSoundSwitchState>
  setOriginalSideSoundState(state: HeadsetSideSoundState): Awaitable<void>
  getOriginalSideSoundState(): Awaitable<HeadsetSideSoundState>
  recorder: {
    start(options: HeadsetRecorderStartOptions): Awaitable<void>
    pause(options: HeadsetRecorderPauseOptions): Awaitable<void>
    resume(options: HeadsetRecorderResumeOptions): Awaitable<void>
    stop(sessionId: string): Awaitable<void>
  }
  player: {
    start(options: HeadsetPlayerOptions): Awaitable<void>
    feed(options: HeadsetPlayerFeedOptions): Awaitable<void>
    stop(options: HeadsetPlayerOptions): Awaitable<void>
    stopAll(sessionId: string): Awaitable<void>
  }
  release(): Awaitable<void>
}

interface Factory {
  getBluetoothManager?: () => HeadsetSdkManager
}

/** What the package exports, directly or as members of its default export. */
export type HeadsetSdk = Factory & { default?: Factory }

export function createManager(sdk: HeadsetSdk) {
  const create = sdk.getBluetoothManager ?? sdk.default?.getBluetoothManager
  if (!create) throw new Error('Headset SDK does not export getBluetoothManager')
  return create()
}
