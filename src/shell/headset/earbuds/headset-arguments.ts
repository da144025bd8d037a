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
} from '../../bridge/types/headset'

const LONGEST_FEED = 480_000

type Fields = Record<string, unknown>

export function readRequiredString(value: unknown, field: string) {
  if (typeof value === 'string' && value.trim() !== '') return value
  throw invalid(`${field} must be a non-empty string`)
}

export function readBoolean(value: unknown, field: string) {
  if (typeof value === 'boolean') return value
  throw invalid(`${field} must be a boolean`)
}

export function parseStartOptions(value: unknown): HeadsetRecorderStartOptions {
  const fields = readFields(value, 'Recorder options are required')
  return {
    sessionId: readRequiredString(fields.sessionId, 'sessionId'),
    mode: readMode(fields.mode),
    compressionRatio: readMember(
      HEADSET_COMPRESSION_RATIOS,
      fields.compressionRatio,
      'Unsupported compression ratio',
    ),
  }
}

export function parsePauseOptions(value: unknown): HeadsetRecorderPauseOptions {
  const fields = readFields(value, 'Recorder options are required')
  if (fields.pauseReason === undefined) return readRecording(fields)
  const pauseReason = readCount(fields.pauseReason, 'pauseReason')
  return { ...readRecording(fields), pauseReason }
}

export function parseResumeOptions(value: unknown): HeadsetRecorderResumeOptions {
  return readRecording(readFields(value, 'Recorder options are required'))
}

export function parsePlayerOptions(value: unknown): HeadsetPlayerOptions {
  const fields = readFields(value, 'Player options are required')
  return {
    sessionId: readRequiredString(fields.sessionId, 'sessionId'),
    audioType: readMember(
      HEADSET_PLAYER_AUDIO_TYPES,
      fields.audioType,
      'Unsupported player audio type',
    ),
  }
}

export function parsePlayerFeedOptions(value: unknown): HeadsetPlayerFeedOptions {
  const options = parsePlayerOptions(value)
  const { data, isLastFrame } = value as Fields
  if (!(data instanceof Uint8Array)) throw invalid('data must be a byte array')
  if (data.length > LONGEST_FEED) throw invalid(`data must not exceed ${LONGEST_FEED} bytes`)
  if (data.length === 0 && isLastFrame !== true)
    throw invalid('empty data is only allowed for the last frame')
  if (isLastFrame === undefined) return { ...options, data }
  return { ...options, data, isLastFrame: readBoolean(isLastFrame, 'isLastFrame') }
}

export function parseOriginalSideSoundState(value: unknown): HeadsetSideSoundState {
  const fields = readFields(value, 'Sound state is required')
  const read = (field: keyof HeadsetSideSoundState) => readBoolean(fields[field], field)
  return {
    selfOriginalEnabled: read('selfOriginalEnabled'),
    peerOriginalEnabled: read('peerOriginalEnabled'),
  }
}

const invalid = (message: string) => createHeadsetError('invalidArgument', message)

function readFields(value: unknown, message: string) {
  if (isRecord(value)) return value
  throw invalid(message)
}

function readMember<Member extends string>(
  members: readonly Member[],
  value: unknown,
  message: string,
) {
  const member = members.find(member => member === value)
  if (member === undefined) throw invalid(message)
  return member
}

const readMode = (value: unknown) =>
  readMember(HEADSET_RECORDER_MODES, value, 'Unsupported recorder mode')

function readCount(value: unknown, field: string) {
  if (Number.isInteger(value) && Number(value) >= 0) return Number(value)
  throw invalid(`${field} must be a non-negative integer`)
}

const readRecording = (fields: Fields): HeadsetRecorderResumeOptions => ({
  sessionId: readRequiredString(fields.sessionId, 'sessionId'),
  mode: readMode(fields.mode),
  recordTime: readCount(fields.recordTime, 'recordTime'),
})
