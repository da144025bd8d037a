/** AI interpretation with the headset. */

export const LISTENING_MODES = ['bilingual', 'translated', 'original'] as const
export const DISPLAY_MODES = ['bilingual', 'source', 'target'] as const
export const END_REASONS = [
  'user',
  'logout',
  'appExit',
  'meetingDisconnected',
  'deviceDisconnected',
  'sessionDurationLimit',
  'fatalError',
] as const

/**
 * Each union here is read off its list, so a value added there widens the type too; without `as
 * const` on the list it would be plain `string`.
 */
export type AiSimulListeningMode = (typeof LISTENING_MODES)[number]
export type AiSimulDisplayMode = (typeof DISPLAY_MODES)[number]
export type AiSimulEndReason = (typeof END_REASONS)[number]

export type AiSimulStatus =
  | 'idle'
  | 'starting'
  | 'waitingForMeeting'
  | 'running'
  | 'pausing'
  | 'paused'
  | 'resuming'
  | 'reconnecting'
  | 'stopping'

/**
 * Four of these are also end reasons: the user, the duration limit, the lost meeting and the lost
 * device. The text alone therefore does not tell a pause from an end.
 */
export type AiSimulPauseCause =
  | 'user'
  | 'noContent'
  | 'sessionDurationLimit'
  | 'networkError'
  | 'serviceError'
  | 'meetingDisconnected'
  | 'deviceDisconnected'
  | 'singleEarDisconnected'

/** The user is the local side, the other party the remote one. */
export type AiSimulSide = 'local' | 'remote'

export interface AiSimulListening {
  /** What the user hears of the other party. */
  self: AiSimulListeningMode
  /** What the other party hears of the user. */
  peer: AiSimulListeningMode
}

export interface AiSimulVoiceOption {
  voiceName: string
  speed: number
}

/**
 * Both texts are optional even when `enabled` is true, so a reader must cope with an enabled
 * greeting that has none.
 */
export interface AiSimulGreetingOptions {
  enabled: boolean
  /** In the other party's language. */
  text?: string
  /** In the user's language. */
  localText?: string
}

export interface AiSimulStartOptions {
  /** The other party's language. */
  sourceLang: string
  /** The user's language. */
  targetLang: string
  domain: string
  durationLimitMs: number
  login: { uid: string; session: string }
  listening: AiSimulListening
  voice: {
    roleReplicationEnabled: boolean
    sourceLanguage: AiSimulVoiceOption
    targetLanguage: AiSimulVoiceOption
  }
  greeting: AiSimulGreetingOptions
}

/**
 * Languages and voices come as complete pairs: to change one language, the other is sent again
 * with both voices. Only the greeting may be left out.
 */
export interface AiSimulLanguageUpdate {
  sourceLang: string
  targetLang: string
  voice: { sourceLanguage: AiSimulVoiceOption; targetLanguage: AiSimulVoiceOption }
  greeting?: AiSimulGreetingOptions
}

export interface AiSimulFloatingOptions {
  displayLanguage: AiSimulDisplayMode
  displayContent: AiSimulDisplayMode
}

export interface AiSimulError {
  code: string
  message: string
  recoverable: boolean
  side?: AiSimulSide
}

/**
 * Original and translation each have their own final flag, so one text can be settled while the
 * other still changes.
 */
export interface AiSimulTranscriptItem {
  turnId: string
  order: number
  kind: 'speech' | 'greeting'
  side: AiSimulSide
  sourceLang: string
  targetLang: string
  sourceText: string
  translatedText: string
  sourceFinal: boolean
  translatedFinal: boolean
  /** In milliseconds of that side's audio. */
  beginMs?: number
  endMs?: number
}

/**
 * Shared by the snapshot and the `status` event, so a required field added here must be supplied
 * in both.
 */
interface AiSimulSessionState {
  status: AiSimulStatus
  pauseCause?: AiSimulPauseCause
  canResume: boolean
  /** The earbud that is missing while the other one is connected. */
  disconnectedSide?: 'left' | 'right'
  translationElapsedMs: number
}

export interface AiSimulSnapshot extends AiSimulSessionState {
  transcriptRevision: number
  transcriptItems: AiSimulTranscriptItem[]
  listening: AiSimulListening
  lastError?: AiSimulError
}

/**
 * A refusal carries a snapshot too, so a caller can refresh its state without looking at `ok`
 * first.
 */
export type AiSimulCommandResult =
  | { ok: true; snapshot: AiSimulSnapshot }
  | { ok: false; error: AiSimulError; snapshot: AiSimulSnapshot }

export type AiSimulSessionEvent =
  | ({ type: 'status' } & AiSimulSessionState)
  | { type: 'error'; error: AiSimulError }
  | {
      type: 'ended'
      reason: AiSimulEndReason
      /**
       * Required even when neither side got a record and `recordIds` is empty.
       */
      twinRecordId: string
      /** Each present when that side got a record. */
      recordIds: { local?: string; remote?: string }
      historySaveStatus: 'complete' | 'partial' | 'not-requested'
    }
  | {
      type: 'transcriptPatch'
      /**
       * The revision that this patch builds on: with base 7 and revision 8, it fits a transcript
       * whose `transcriptRevision` is 7.
       */
      baseRevision: number
      revision: number
      /**
       * Whole items, not just their changed fields.
       */
      upserts: AiSimulTranscriptItem[]
      removedTurnIds: string[]
    }
  | { type: 'playback'; side: AiSimulSide; turnId?: string; playing: boolean }
  | { type: 'quality'; side: AiSimulSide; droppedFrames: number; queueMs: number }
  | { type: 'floatingWindow'; visible: boolean }
  | ({ type: 'floatingDisplay' } & AiSimulFloatingOptions)
  | { type: 'floatingMouseInside'; inside: boolean }
  | { type: 'mainWindowAction'; action: 'openListeningSettings' }
