// @vitest-environment happy-dom
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useUserStore } from '../../foundation/user-store'
import { installFakeSpeechCloud, service, setReachable } from './fake-speech-cloud'
import { useLangSelectionStore } from './lang-selection-store'
import { useTextContentStore } from './text-content-store'
import { useTextTranTTSStore } from './text-speech-store'

const errors = vi.hoisted(() => vi.fn())
vi.mock('../../foundation/toast', () => ({ toast: { error: errors, success: vi.fn() } }))

const settings = vi.hoisted(() => ({ load: vi.fn(), save: vi.fn() }))
vi.mock('../../foundation/api/records', () => ({
  fetchUserTransConfig: settings.load,
  updateUserTransConfig: settings.save,
}))

const speech = service('tts')
const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

/** Sound that ends when the test says so. */
class FakeAudioContext {
  currentTime = 0
  destination = {}
  resume = async () => {}
  suspend = async () => {}
  createBuffer = (_: number, length: number, rate: number) => ({
    duration: length / rate,
    copyToChannel: () => {},
  })
  createBufferSource() {
    const source = {
      buffer: { duration: 0 },
      connect: () => {},
      disconnect: () => {},
      start: (at: number) => pieces.push({ at, duration: source.buffer.duration, source }),
      stop: () => {},
      onended: undefined as (() => void) | undefined | null,
    }
    return source
  }
}
let pieces: { at: number; duration: number; source: { onended?: (() => void) | null } }[] = []

const seconds = (length: number) => new Uint8Array(length * 32_000)

beforeEach(() => {
  pieces = []
  errors.mockClear()
  vi.useFakeTimers()
  localStorage.setItem('ai-platform-auth-token', 'visitor')
  localStorage.setItem('ai-platform-auth-token-storage-time', `${Date.now()}`)
  installFakeSpeechCloud()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('AudioContext', FakeAudioContext)
  setActivePinia(createPinia())
})
afterEach(() => disposePinia(getActivePinia()!))

it('speaks before everything has arrived, and goes on without a gap', async () => {
  const store = useTextTranTTSStore()
  store.activeVoiceOptions.preferEnglish = 'English'
  store.activeVoiceOptions.speed = '1.2'
  await store.playTTS('Hello', 'en-US', 'one')
  expect(speech.last()).toMatchObject({
    cid: 'one',
    t: 'Hello',
    c: { param: { lang: 'en-US', voicename: 'lucy', speed: 60 } },
  })
  speech.reply({ t: 'tts', d: 'success' }, seconds(3))
  expect(store.isTTSPlaying).toBe(false)
  speech.reply({ t: 'tts', d: 'success' }, seconds(2))
  expect(store.isTTSPlaying).toBe(true)
  speech.reply({ t: 'tts', d: 'success', l: true }, seconds(1))
  expect(pieces.map(({ at, duration }) => [at, duration])).toEqual([
    [0, 5],
    [5, 1],
  ])
  for (const { source } of pieces) source.onended?.()
  await wait(20_000)
  expect(store.isTTSProcessing).toBe(false)
  expect(errors).not.toHaveBeenCalled()
})

it.each([
  ['an error', async () => speech.reply({ t: 'tts', c: '999999', d: 'Busy' })],
  [
    'an error after its beginning',
    async () => {
      speech.reply({ t: 'tts', d: 'success' }, seconds(1))
      speech.reply({ t: 'tts', c: '999999', d: 'Busy' })
    },
  ],
  ['silence', () => wait(8000)],
  ['a cut connection', async () => speech.drop()],
])('ends with one message after %s', async (_, fail) => {
  const store = useTextTranTTSStore()
  await store.playTTS('Hello', 'en-US', 'one')
  await fail()
  await wait(0)
  expect([store.ttsSessionId, store.isTTSProcessing]).toEqual(['', false])
  await wait(20_000)
  expect(errors).toHaveBeenCalledOnce()
})

it('lets what is queued sound to its end after a lost connection', async () => {
  const store = useTextTranTTSStore()
  await store.playTTS('Hello', 'en-US', 'one')
  speech.reply({ t: 'tts', d: 'success' }, seconds(5))
  speech.drop()
  await wait(20_000)
  expect(errors).toHaveBeenCalledOnce()
  expect(store.isTTSPlaying).toBe(true)
  pieces[0]?.source.onended?.()
  expect(store.isTTSProcessing).toBe(false)
})

it('stays quiet when it is stopped before the connection is made', async () => {
  setReachable(false)
  const store = useTextTranTTSStore()
  await store.playTTS('Hello', 'en-US', 'one')
  store.stopPlayTTS()
  await wait(20_000)
  expect(speech.requests()).toEqual([])
  expect(errors).not.toHaveBeenCalled()
})

it('speaks over a new connection when the last one has long been quiet', async () => {
  const store = useTextTranTTSStore()
  await store.playTTS('Hello', 'en-US', 'one')
  speech.reply({ t: 'tts', d: 'success', l: true }, seconds(1))
  await wait(50_000)
  await store.playTTS('Hello', 'en-US', 'two')
  speech.reply({ t: 'tts', d: 'success', l: true }, seconds(1))
  expect(speech.connections()).toBe(1)
  await wait(70_000)
  await store.playTTS('Hello', 'en-US', 'three')
  expect([speech.connections(), speech.last().cid]).toEqual([2, 'three'])
})

it.each([
  ['a language changes', () => useLangSelectionStore().changeTargetLang('ja-JP')],
  ['the text is gone', () => useTextContentStore().$patch({ srcText: '' })],
])('stops when %s, and drops what still arrives', async (_, change) => {
  const store = useTextTranTTSStore()
  useTextContentStore().$patch({ srcText: 'Hello' })
  await wait(0)
  await store.playTTS('Hello', 'en-US', 'one')
  change()
  await wait(0)
  speech.reply({ t: 'tts', d: 'success', l: true }, seconds(1))
  expect([store.isTTSProcessing, pieces.length]).toEqual([false, 0])
})

it('keeps a voice option that was chosen before the stored ones came, and the stored ones too', async () => {
  const store = useTextTranTTSStore()
  useUserStore().$patch({ userInfo: { userid: 'me' }, session: 'session', isLoggedIn: true })
  const data = [
    { key: 'sex', value: 'male' },
    { key: 'speed', value: '0.8' },
  ]
  settings.load.mockImplementation(async () => {
    await new Promise(resolve => setTimeout(resolve, 2000))
    return { code: '000000', data }
  })
  settings.save.mockResolvedValue({ code: '000000' })
  void store.initVoiceOptions()
  void store.changeActiveOptions('speed', '1.2')
  await wait(2000)
  expect(store.activeVoiceOptions).toMatchObject({ sex: 'male', speed: '1.2' })
  expect(settings.save.mock.lastCall?.[0].settings.slice(0, 2)).toEqual([
    { key: 'sex', value: 'male' },
    { key: 'speed', value: '1.2' },
  ])
})

it('saves the last choice last, however long the service takes for the one before', async () => {
  const store = useTextTranTTSStore()
  useUserStore().$patch({ userInfo: { userid: 'me' }, session: 'session', isLoggedIn: true })
  settings.load.mockResolvedValue({ code: '000000', data: [] })
  settings.save.mockReset().mockImplementation(async () => {
    await new Promise(resolve => setTimeout(resolve, 2000))
    return { code: '000000' }
  })
  void store.changeActiveOptions('speed', '0.8')
  void store.changeActiveOptions('speed', '1.2')
  await wait(1999)
  expect(settings.save).toHaveBeenCalledOnce()
  await wait(1)
  expect(settings.save.mock.lastCall?.[0].settings[1]).toEqual({ key: 'speed', value: '1.2' })
  expect(settings.save).toHaveBeenCalledTimes(2)
})
