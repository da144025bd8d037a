import type { AudioRecordType } from './realtime'

export type TazuRecorderStatus = 'idle' | 'recording' | 'paused' | 'stopped'
export type TazuLanguage = 'zh' | 'en'

export interface TazuStartOptions {
  language: TazuLanguage
  outputDevice: string
  recordType: AudioRecordType
  /** Empty: the sound is captured without a connection. */
  wsUrl: string
  sessionId: string
}

export interface TazuIpcResult {
  success: boolean
  /** Present when `success` is false. */
  error?: string
  /** The diagnostic log file, in the answer of `log` only. */
  path?: string
  /** The service has all of the session, in the answer of `stop` only. */
  isSaved?: boolean
}

export interface TazuTranscript {
  text: string
  segmentId: string | number
  speaker: string | number
  /** The same for every partial and the final text of one utterance. */
  seq: number
  isFinal: boolean
}

export interface TazuAnswerStart {
  qaId: string
  question: string
  modelName: string
}

export interface TazuError {
  code: string
  message: string
  fatal?: boolean
}
