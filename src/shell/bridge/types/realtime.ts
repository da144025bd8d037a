import type { ServiceAuth } from './shared'

export type SimultaneousStatus = 'idle' | 'running' | 'paused'

export interface SiFormConfig {
  sourceLang: string
  targetLang: string
  audioSourceConfig: {
    system: boolean
    mic: boolean
    /** Empty: the system's current input. */
    micDevice: string
  }
}

export interface SiSubtitleConfig {
  bgColor: string
  fontColor: string
  fontFamily: 'system' | 'misans' | 'alimama' | 'sourcehan'
  fontSize: number
  /** Transparency of the background in per cent: 0 is opaque. */
  bgOpacity: number
  displayMode: 'bilingual' | 'target' | 'source'
  fontStroke: boolean
}

export interface SiCaption {
  source: string
  target: string
}

export interface SiRuntimeState {
  status: SimultaneousStatus
  recordedSeconds: number
  /** Empty while the network is fine. */
  networkErrorMsg: string
  /** Nobody has spoken for so long that the recording was paused. */
  isAutoPaused: boolean
}

/** What the main window and the floating subtitle window share; absent until first set. */
export interface SiState {
  subtitle?: SiSubtitleConfig
  caption?: SiCaption
  runtime?: SiRuntimeState
  form?: SiFormConfig
}

export type RecorderStatus = 'idle' | 'recording' | 'paused'

/** 1 the computer's sound, 2 the microphone, 3 both. */
export type AudioRecordType = 1 | 2 | 3

export interface RecorderStartOptions {
  recordType: AudioRecordType
  sourceLang: string
  targetLang: string
  /** Without a device name the current or first device is taken. */
  inputDevice?: string
  outputDevice?: string
  /** Without address or credentials the sound is captured but not interpreted. */
  wsUrl?: string
  auth?: ServiceAuth
  autoDirection?: boolean
}

/** What the user reads as a sentence of its own. */
export type RecorderErrorCause =
  | 'noSource'
  | 'moduleMissing'
  | 'driverMissing'
  | 'microphoneForbidden'
  | 'soundInUse'
  | 'soundHeld'
  | 'loginRefused'

export interface RecorderError {
  code: string
  message: string
  cause?: RecorderErrorCause
  /** What tells more about it where the cause has no name. */
  detail?: string
  /** The recording has ended already, and another one may be running. */
  isPast?: boolean
}

/** `error` is present when `success` is false. */
export interface RecorderResult {
  success: boolean
  error?: string
  cause?: RecorderErrorCause
  detail?: string
}

export interface RecorderParams {
  sourceLang?: string
  targetLang?: string
  auth?: Partial<ServiceAuth>
}

export interface AudioDeviceList {
  /** -1 when the list could not be read. */
  code: number
  deviceList: string[]
}

export interface AudioDevices {
  input: AudioDeviceList
  output: AudioDeviceList
  currentInput: string
  currentOutput: string
}

export interface Paragraph {
  id: string
  finalText: string
  pendingText: string
  /** Begin and end in milliseconds from the start of the audio. */
  bg: number
  ed: number
  lang: string
}

export interface ParagraphSnapshot {
  source: Paragraph[]
  target: Paragraph[]
}

/** A list from one place on; what stands before it is as it was. */
export interface ParagraphsChange {
  from: number
  paragraphs: Paragraph[]
}

export interface ParagraphsUpdate {
  source: ParagraphsChange
  target: ParagraphsChange
}

export interface RecordIdAssignedEvent {
  recordId: string
}
