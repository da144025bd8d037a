import { expect, it } from 'vitest'
import { socketAddress } from './speech-cloud-config'

const address = (WS_BASE_URL?: string) => socketAddress('WS_BASE_URL', '/tts/tts', { WS_BASE_URL })

it('joins base and path with one slash', () => {
  expect(address(' wss://speech.example/v1/// ')).toBe('wss://speech.example/v1/tts/tts')
})

it.each([
  ['   ', 'Missing WS_BASE_URL'],
  [undefined, 'Missing WS_BASE_URL'],
  ['ws://speech.example', 'WS_BASE_URL must use wss://'],
  ['https://speech.example', 'WS_BASE_URL must use wss://'],
])('refuses the base %j', (base, message) => {
  expect(() => address(base)).toThrow(message)
})
