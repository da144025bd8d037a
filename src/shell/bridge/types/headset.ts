/**
 * Gives the vocabulary for talking to a Bluetooth headset: option records describe what to record
 * or play, and a call's result is either a value or an error. The state can be read as one
 * snapshot or followed through events, which reuse the snapshot's device, info and work-state
 * types. A `sessionId` ties recorder and player options, audio frames and recorder state changes
 * together. The lists serve twice: their values exist at run time, and the option types are
 * derived from them.
 */
export const HEADSET_RECORDER_MODES = [
  'dialog',
  'liveListening',
  'onlineListening',
  'call',
  'aiAssistant',
  'phoneMic',
  'teleprompter',
  'glassClaw',
  'sameVoice',
] as const
export const HEADSET_COMPRESSION_RATIOS = ['16:1', '8:1', '4:1'] as const
export const HEADSET_PLAYER_AUDIO_TYPES = [
  'default',
  'leftEar',
  'rightEar',
  'nearEnd',
  'farEnd',
] as const

export type HeadsetRecorderMode = (typeof HEADSET_RECORDER_MODES)[number]
export type HeadsetCompressionRatio = (typeof HEADSET_COMPRESSION_RATIOS)[number]
export type HeadsetPlayerAudioType = (typeof HEADSET_PLAYER_AUDIO_TYPES)[number]

/**
 * A plain record with a fixed `name`, not an `Error` subclass, so it is recognised by that field
 * and not by `instanceof`.
 */
export interface BluetoothManagerError {
  name: 'BluetoothManagerError'
  code: string
  message: string
  operation?: string
  nativeCode?: number | string
  recoverable: boolean
}

/**
 * Check `ok` first: the compiler gives access to `value` or `error` only after that.
 */
export type HeadsetInvokeResult<Value> =
  { ok: true; value: Value } | { ok: false; error: BluetoothManagerError }

export interface HeadsetCapabilities {
  available: boolean
  platform: string
  automaticReconnect: boolean
  systemConnectedDeviceLookup: boolean
  recorderPauseResume: boolean
  opusAudio: boolean
}

export interface HeadsetDevice {
  deviceId: string
  name: string
}

/** Parts of it arrive at different times; readers merge them. */
export interface HeadsetDeviceInfo {
  model?: string
  caseSerialNumber?: string
  leftSerialNumber?: string
  rightSerialNumber?: string
  /** "unknown" and "unknow" both mean that the earbud is not connected. */
  leftState?: string
  rightState?: string
  leftBattery?: number
  rightBattery?: number
  caseBattery?: number
  firmwareVersion?: string
  leftVersion?: string
  rightVersion?: string
  caseVersion?: string
  master?: unknown
  leftMacAddress?: string
  rightMacAddress?: string
}

export interface HeadsetWorkState {
  /** 4: the headset is in a call, so the meeting is connected. */
  state: number
  type?: unknown
}

export type HeadsetRecorderState = 'idle' | 'recording' | 'paused' | 'readyToResume' | 'interrupted'

export interface HeadsetSnapshot {
  /** Only "poweredOn" is usable. */
  bluetoothState: string
  connectionState: string
  connectedDevice?: HeadsetDevice
  deviceInfo?: HeadsetDeviceInfo
  transportInfo: {
    serviceReady: boolean
    writeReady: boolean
    notifyReady: boolean
    maximumWriteLength: number
  }
  recorderState: HeadsetRecorderState
  activeSessionId?: string
  workState?: HeadsetWorkState
}

export interface HeadsetSoundSwitchState {
  originalEnabled: boolean
  translatedEnabled: boolean
}

export interface HeadsetSideSoundState {
  selfOriginalEnabled: boolean
  peerOriginalEnabled: boolean
}

export interface HeadsetRecorderStartOptions {
  sessionId: string
  mode: HeadsetRecorderMode
  compressionRatio: HeadsetCompressionRatio
}

export interface HeadsetRecorderResumeOptions {
  sessionId: string
  mode: HeadsetRecorderMode
  /** Whole seconds recorded so far. */
  recordTime: number
}

/**
 * Pausing needs the same session, mode and recorded time as resuming; just the reason is optional.
 */
export interface HeadsetRecorderPauseOptions extends HeadsetRecorderResumeOptions {
  pauseReason?: number
}

export interface HeadsetPlayerOptions {
  sessionId: string
  audioType: HeadsetPlayerAudioType
}

/**
 * Session and audio type are repeated with every chunk of a stream, and `playerFinished` reports
 * the same pair.
 */
export interface HeadsetPlayerFeedOptions extends HeadsetPlayerOptions {
  /** Opus frames; empty only with the last frame. */
  data: Uint8Array
  isLastFrame?: boolean
}

export interface HeadsetDataFrame {
  sessionId: string
  /**
   * Plain text here, unlike the unions in the options, so a value from a frame must be checked
   * before it is used as one of them.
   */
  audioType: string
  compressionRatio: string
  /** Number of the first Opus frame in `data`. */
  sequence: number
  /**
   * With `sequence` 40 and five Opus frames in here, the next number in line is 45; what counts is
   * frames, not bytes.
   */
  data: Uint8Array
  timestampMilliseconds: number
}

export type HeadsetEvent =
  | { event: 'bluetoothStateChanged'; payload: string }
  | { event: 'connectionStateChanged'; payload: string }
  | { event: 'deviceConnected'; payload: HeadsetDevice }
  | { event: 'deviceReconnectAvailable'; payload: HeadsetDevice }
  | {
      event: 'deviceDisconnected'
      payload: { deviceId: string; error?: BluetoothManagerError }
    }
  | { event: 'deviceInfoChanged'; payload: HeadsetDeviceInfo }
  | { event: 'workStateChanged'; payload: HeadsetWorkState }
  | {
      event: 'recorderStateChanged'
      /**
       * The session is named, so a report can be compared with `activeSessionId` before it is
       * applied.
       */
      payload: { sessionId: string; state: HeadsetRecorderState }
    }
  | { event: 'playerFinished'; payload: HeadsetPlayerOptions }
  | { event: 'droppedFrames'; payload: { total: number } }
  | { event: 'error'; payload: BluetoothManagerError }
  | { event: 'voiceWakeup' | 'deviceKey' | 'playerStateChanged' | 'log'; payload: unknown }
