import { expect, it } from 'vitest'
import { startOptions } from './interpretation/session-rig'
import { parseLanguageUpdate, parseListening, parseStartOptions } from './session-arguments'

type Fields = Record<string, unknown>

const valid = () => structuredClone(startOptions()) as unknown as Record<string, Fields>

it('passes on what is known, and nothing else', () => {
  const options = valid()
  options.voice!.sourceLanguage = { voiceName: ' john ', speed: 50, more: true }
  options.greeting = { enabled: true, text: 42 }
  options.more = {}
  expect(parseStartOptions(options)).toEqual({
    ...startOptions(),
    voice: { ...startOptions().voice, sourceLanguage: { voiceName: 'john', speed: 50 } },
    greeting: { enabled: true },
  })
  const { sourceLang, targetLang, voice } = valid()
  expect(parseLanguageUpdate({ sourceLang, targetLang, voice })).not.toHaveProperty('greeting')
})

it.each<[change: Fields, message: string]>([
  [{ greeting: undefined }, 'Invalid AI simul start options'],
  [{ domain: ' ' }, 'domain is required'],
  [{ domain: 'General' }, 'Unsupported translation domain'],
  [{ durationLimitMs: 0, sourceLang: '' }, 'durationLimitMs is invalid'],
  [{ greeting: { enabled: 'true' } }, 'greeting.enabled must be boolean'],
  [{ login: { uid: 'u' } }, 'login.session is required'],
  [{ listening: { self: 'translated' } }, 'Unsupported listening mode'],
  [
    { voice: { roleReplicationEnabled: false, sourceLanguage: { speed: '50' } } },
    'voice.sourceLanguage.speed is invalid',
  ],
])('refuses a start with %j', (change, message) => {
  expect(() => parseStartOptions({ ...valid(), ...change })).toThrow(message)
})

it('refuses updates that lack something', () => {
  const { voice } = valid()
  expect(() => parseListening(undefined)).toThrow('listening is required')
  expect(() => parseLanguageUpdate({ voice, greeting: null })).toThrow('greeting.enabled')
  expect(() => parseLanguageUpdate({ voice })).toThrow('sourceLang is required')
})
