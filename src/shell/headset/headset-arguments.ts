/** What windows may ask of the earbuds. Each reader gives the checked value, with nothing else that came along. */

import { createHeadsetError } from '@/common/headset-error'
import { isRecord } from '@/common/is-record'
import {
  HEADSET_COMPRESSION_RATIOS,
  HEADSET_PLAYER_AUDIO_TYPES,
  HEADSET_RECORDER_MODES,
  type HeadsetPlayerFeedOptions,
  type HeadsetPlayerOptions,
  type HeadsetRecorderPauseOptions,
  type HeadsetRecorderResumeOptions,
  type HeadsetRecorderStartOptions,
  type HeadsetSideSoundState,
} from '../bridge/types/headset'

/**
 * In bytes. A feed of exactly this length still passes.
 */
const LONGEST_FEED = 480_000

type Fields = Record<string, unknown>

export function readRequiredString(value: unknown, field: string, operation: string) {
  // Trimming serves the test only: ' a ' is given back with its blanks, while '  ' is refused.
  if (typeof value === 'string' && value.trim() !== '') return value
  throw invalid(`${field} must be a non-empty string`, operation)
}

export function readBoolean(value: unknown, field: string, operation: string) {
  // Nothing is converted: 1 and 'true' are refused.
  if (typeof value === 'boolean') return value
  throw invalid(`${field} must be a boolean`, operation)
}

export function parseStartOptions(value: unknown): HeadsetRecorderStartOptions {
  const operation = 'startRecorder'
  const fields = readFields(value, 'Recorder options are required', operation)
  // Fields are read in the order written here, so with several bad ones the error names the first.
  return {
    sessionId: readRequiredString(fields.sessionId, 'sessionId', operation),
    mode: readMode(fields.mode, operation),
    compressionRatio: readMember(
      HEADSET_COMPRESSION_RATIOS,
      fields.compressionRatio,
      'Unsupported compression ratio',
      operation,
    ),
  }
}

export function parsePauseOptions(value: unknown): HeadsetRecorderPauseOptions {
  const operation = 'pauseRecorder'
  const fields = readFields(value, 'Recorder options are required', operation)
  const { pauseReason } = fields
  // Called for its check alone. 0 passes and null is refused, as only undefined counts as absent.
  // The key is then left out of the result.
  if (pauseReason !== undefined) readCount(pauseReason, 'pauseReason', operation)
  return {
    ...readRecording(fields, operation),
    ...(pauseReason !== undefined && { pauseReason: pauseReason as number }),
  }
}

export function parseResumeOptions(value: unknown): HeadsetRecorderResumeOptions {
  const operation = 'resumeRecorder'
  return readRecording(readFields(value, 'Recorder options are required', operation), operation)
}

/**
 * The operation comes from the caller, because several player calls share these options and the
 * error must name the right one.
 */
export function parsePlayerOptions(value: unknown, operation: string): HeadsetPlayerOptions {
  const fields = readFields(value, 'Player options are required', operation)
  return {
    sessionId: readRequiredString(fields.sessionId, 'sessionId', operation),
    audioType: readMember(
      HEADSET_PLAYER_AUDIO_TYPES,
      fields.audioType,
      'Unsupported player audio type',
      operation,
    ),
  }
}

export function parsePlayerFeedOptions(value: unknown): HeadsetPlayerFeedOptions {
  const operation = 'feedPlayer'
  const options = parsePlayerOptions(value, operation)
  // The cast holds because parsePlayerOptions has already thrown for anything that is not a
  // record.
  const { data, isLastFrame } = value as Fields
  // A Node Buffer passes, being a Uint8Array; a plain array of numbers does not.
  if (!(data instanceof Uint8Array)) throw invalid('data must be a byte array', operation)
  if (data.length > LONGEST_FEED)
    throw invalid(`data must not exceed ${LONGEST_FEED} bytes`, operation)
  // Sound can be ended without more bytes, but only with isLastFrame exactly true. Empty data with
  // the text 'true' fails here, before the boolean check below.
  if (data.length === 0 && isLastFrame !== true)
    throw invalid('empty data is only allowed for the last frame', operation)
  // An absent flag stays absent in the result and doesn't turn into false.
  if (isLastFrame === undefined) return { ...options, data }
  return { ...options, data, isLastFrame: readBoolean(isLastFrame, 'isLastFrame', operation) }
}

export function parseOriginalSideSoundState(value: unknown): HeadsetSideSoundState {
  const operation = 'setOriginalSideSoundState'
  const fields = readFields(value, 'Sound state is required', operation)
  // The name serves both as the key to read and as the field named in the error.
  const read = (field: keyof HeadsetSideSoundState) => readBoolean(fields[field], field, operation)
  return {
    selfOriginalEnabled: read('selfOriginalEnabled'),
    peerOriginalEnabled: read('peerOriginalEnabled'),
  }
}

/**
 * Makes the error without throwing it. The throw stands at each caller, where TypeScript can see
 * that the value is narrowed afterwards.
 */
const invalid = (message: string, operation: string) =>
  createHeadsetError('invalidArgument', message, operation)

function readFields(value: unknown, message: string, operation: string) {
  if (isRecord(value)) return value
  throw invalid(message, operation)
}

function readMember<Member extends string>(
  members: readonly Member[],
  value: unknown,
  message: string,
  operation: string,
) {
  // Giving back the list's own entry yields the exact type without a cast. The comparison is
  // strict, so another case or a blank is refused.
  const member = members.find(member => member === value)
  if (member === undefined) throw invalid(message, operation)
  return member
}

const readMode = (value: unknown, operation: string) =>
  readMember(HEADSET_RECORDER_MODES, value, 'Unsupported recorder mode', operation)

function readCount(value: unknown, field: string, operation: string) {
  // Number.isInteger is false for texts, NaN and infinities, so '5' is refused. Number() after it
  // converts nothing and only satisfies the type checker.
  if (Number.isInteger(value) && Number(value) >= 0) return Number(value)
  throw invalid(`${field} must be a non-negative integer`, operation)
}

/**
 * Pausing and resuming share these three fields; a pause adds its reason to them.
 */
const readRecording = (fields: Fields, operation: string): HeadsetRecorderResumeOptions => ({
  sessionId: readRequiredString(fields.sessionId, 'sessionId', operation),
  mode: readMode(fields.mode, operation),
  recordTime: readCount(fields.recordTime, 'recordTime', operation),
})
