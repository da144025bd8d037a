/** The native module that captures sound, in one form for both systems. */
import type { AudioDeviceList, AudioRecordType } from '../bridge/contract'
import { isMac, isWindows, system } from '../system'
import { loadMacCapture } from './mac-capture'
import { loadWindowsCapture } from './windows-capture'

export interface CaptureSource {
  recordType: AudioRecordType
  inputDevice: string
  outputDevice: string
}

export interface CaptureModule {
  /** Called once, before the first capture. */
  initialize(logFolder: string): void
  /** Calls back with 16-bit mono samples at 16 kHz until `stop`. Answers 0 when the capture runs. */
  start(source: CaptureSource, onSound: (pcm: Uint8Array | ArrayBuffer) => void): number
  stop(): void
  /** Gives the system its own default devices back, which a capture on macOS takes over. */
  restoreDevices(): void
  release(): void

  inputDevices(): AudioDeviceList
  outputDevices(): AudioDeviceList
  /** Empty when unknown. */
  currentInput(): string
  currentOutput(): string
  /** What `start` takes for the current devices; absent where it wants their names. */
  readonly systemDevices?: { input: string; output: string }

  /** 0 to 3; 3 is granted. */
  permission(): number
  requestPermission(): Promise<boolean>
  isDriverInstalled(): boolean
  /** Answers 200000 or 0 when the driver is installed. */
  installDriver(): number
}

/** Raises an error when the system has no module or its file can't be loaded. */
export function loadNativeAddon(): CaptureModule {
  if (isMac) return loadMacCapture()
  if (isWindows) return loadWindowsCapture()
  throw new Error(`Unsupported platform: ${system}`)
}
