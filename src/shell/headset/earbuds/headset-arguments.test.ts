import { expect, it } from 'vitest'
import {
  parseOriginalSideSoundState,
  parsePauseOptions,
  parsePlayerFeedOptions,
  parseStartOptions,
  readBoolean,
  readRequiredString,
} from './headset-arguments'

const session = { sessionId: ' s ', mode: 'call', recordTime: 0 }
const sound = { sessionId: 's', audioType: 'farEnd' }
const bytes = (length: number) => new Uint8Array(length)

it.each<[(value: unknown) => unknown, unknown, string]>([
  [value => readRequiredString(value, 'deviceId'), ' ', 'deviceId must be a non-empty'],
  [value => readBoolean(value, 'enabled'), 1, 'enabled must be a boolean'],
  [parseStartOptions, undefined, 'Recorder options are required'],
  [parseStartOptions, [], 'sessionId must be a non-empty string'],
  [parseStartOptions, { ...session, mode: 'Call' }, 'Unsupported recorder mode'],
  [parseStartOptions, session, 'Unsupported compression ratio'],
  [parsePauseOptions, { pauseReason: null }, 'pauseReason must be a non-negative integer'],
  [parsePauseOptions, { ...session, recordTime: 2.5 }, 'recordTime must be a non-negative integer'],
  [parsePlayerFeedOptions, { ...sound, data: [1] }, 'data must be a byte array'],
  [parsePlayerFeedOptions, { ...sound, data: bytes(480_001) }, 'data must not exceed 480000 bytes'],
  [
    parsePlayerFeedOptions,
    { ...sound, data: bytes(0), isLastFrame: 'yes' },
    'empty data is only allowed for the last frame',
  ],
  [
    parsePlayerFeedOptions,
    { ...sound, data: bytes(40), isLastFrame: 'yes' },
    'isLastFrame must be a boolean',
  ],
  [parseOriginalSideSoundState, null, 'Sound state is required'],
])('refuses what a window may not ask', (parse, value, message) => {
  expect(() => parse(value)).toThrow(message)
})

it('passes on what it knows, and nothing more', () => {
  expect(parsePauseOptions({ ...session, more: 1 })).toEqual(session)
  expect(parsePauseOptions({ ...session, pauseReason: 1 })).toEqual({ ...session, pauseReason: 1 })
  const last = { ...sound, data: bytes(0), isLastFrame: true }
  expect(parsePlayerFeedOptions({ ...last, more: 1 })).toEqual(last)
})
