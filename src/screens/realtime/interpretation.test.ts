// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { setLang } from '../foundation/locales'
import { useUserStore } from '../foundation/user-store'
import { applyOpacity } from './style/subtitle-style'

/** A recorder that answers when the test says so. */
const shell = vi.hoisted(() => {
  // Listeners are kept by event name, and a later subscription under the same name replaces the
  // earlier one. An event from tell therefore reaches only the latest subscriber.
  const listeners: Record<string, (event: never) => void> = {}
  const listen = (name: string) => (listener: (event: never) => void) => {
    listeners[name] = listener
    // Unsubscribing does nothing here, so a listener stays reachable until another takes its name.
    return () => {}
  }
  const recorder = {
    start: vi.fn(),
    stop: vi.fn(async () => {}),
    pause: vi.fn(),
    resume: vi.fn(),
    switchLanguage: vi.fn(),
    switchAudioSource: vi.fn(async () => ({ success: true })),
    isAvailable: async () => true,
    checkPermission: vi.fn(async () => 3),
    requestPermission: vi.fn(),
    getStatus: async () => 'idle',
    getDevices: vi.fn(async () => ({})),
    getParagraphs: async () => ({ source: [], target: [] }),
    onStatusChange: listen('status'),
    onError: listen('error'),
    onParagraphsUpdate: listen('paragraphs'),
    onRecordIdAssigned: listen('recordId'),
    onRecordSaved: listen('saved'),
  }
  const tray = { setSimultaneousStatus: vi.fn() }
  // The listener runs synchronously, so a test can check the state on the very next line. A name
  // nobody has subscribed to is passed over.
  const tell = (name: string, event: object) => listeners[name]?.(event as never)
  return { recorder, tray, tell }
})
vi.mock('../foundation/bridge', () => ({
  desktopBridge: { recorder: shell.recorder, tray: shell.tray, lang: { updateLang: vi.fn() } },
  isDesktopApp: true,
}))
vi.mock('../foundation/toast', () => ({ toast: { success: vi.fn(), error: vi.fn() } }))
const { toast } = await import('../foundation/toast')
const { useSimultaneousInterpretationStore } = await import('./interpretation-store')

const { recorder, tell } = shell

beforeEach(() => {
  // This forgets the calls but keeps implementations that a test has set, which is why the default
  // start is put back below.
  vi.clearAllMocks()
  vi.useFakeTimers()
  // Storage is emptied before a test creates its store, so settings saved by the previous test
  // aren't read back.
  localStorage.clear()
  setActivePinia(createPinia())
  // By default the recorder reports that it is recording before its start promise resolves, so the
  // event comes ahead of the answer.
  recorder.start.mockImplementation(async () => {
    tell('status', { status: 'recording' })
    return { success: true }
  })
  // Vitest runs a function returned from beforeEach as the cleanup after each test.
  return () => vi.useRealTimers()
})

describe('the languages', () => {
  it.each([
    [
      'the other side gives way to Chinese',
      ['cmn-Hans-CN', 'en-US'],
      'setSourceLang',
      'ja-JP',
      ['ja-JP', 'cmn-Hans-CN'],
    ],
    [
      'and so does the source',
      ['en-US', 'cmn-Hans-CN'],
      'setTargetLang',
      'yue-Hans-CN',
      ['cmn-Hans-CN', 'yue-Hans-CN'],
    ],
    [
      'the same on both sides exchanges them',
      ['cmn-Hans-CN', 'en-US'],
      'setSourceLang',
      'en-US',
      ['en-US', 'cmn-Hans-CN'],
    ],
  ] as const)('%s', (_, [sourceLang, targetLang], choose, code, pair) => {
    const store = useSimultaneousInterpretationStore()
    // The pair is written directly into the form so that only the setter under test applies its
    // rules. In the first case ja-JP beside en-US would leave no Mandarin, so the target becomes
    // cmn-Hans-CN.
    Object.assign(store.form, { sourceLang, targetLang })
    store[choose](code)
    expect([store.form.sourceLang, store.form.targetLang]).toEqual(pair)
  })

  it('are offered in the order and with the names of the interface', () => {
    const store = useSimultaneousInterpretationStore()
    const labels = () => store.sourceLangOptions.map(({ label }) => label)
    setLang('zh-cn')
    // The Chinese order follows sortZh: 1020, 4020, 5010. With Mandarin as the target, all 16
    // languages are on offer.
    expect(labels().slice(0, 3)).toEqual(['阿拉伯语', '德语', '俄语'])
    expect(labels()).toHaveLength(16)
    store.form.targetLang = 'tibetan-CN'
    // Opposite Tibetan only Mandarin and Tibetan itself remain, and Mandarin goes by 汉语 where the
    // full list has 中文.
    expect(labels()).toEqual(['汉语', '藏语'])
    setLang('en-us')
    expect(labels()).toEqual(['Mandarin', 'Tibetan'])
  })
})

describe('the recorder', () => {
  it('is not started any more when the user has stopped while the system asked for the microphone', async () => {
    const store = useSimultaneousInterpretationStore()
    // Any answer but 3 counts as not granted, so the start goes on to requestPermission and waits
    // there until grant is called.
    recorder.checkPermission.mockResolvedValueOnce(0)
    let grant = (_: boolean) => {}
    recorder.requestPermission.mockReturnValue(new Promise(resolve => (grant = resolve)))
    const start = store.start()
    await vi.waitFor(() => expect(recorder.requestPermission).toHaveBeenCalled())
    await store.stop()
    expect(store.isStarting).toBe(false)

    // A second start hangs on its permission check for good. The late grant for the first one must
    // neither start the recorder nor clear the flag that now belongs to the second.
    recorder.checkPermission.mockReturnValueOnce(new Promise(() => {}))
    void store.start()
    grant(true)
    await start
    expect(recorder.start).not.toHaveBeenCalled()
    expect([store.status, store.isStarting]).toEqual(['idle', true])
  })

  it('is about to start, and can be called off, while the system still looks for its devices', async () => {
    const store = useSimultaneousInterpretationStore()
    let answer = (_: object) => {}
    recorder.getDevices.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
    const start = store.start()
    // Nothing is awaited between the call and this check, so start has to set the flag
    // synchronously.
    expect(store.isStarting).toBe(true)
    await store.stop()
    answer({})
    await start
    expect(recorder.start).not.toHaveBeenCalled()
  })

  it('has the last word: an end that overtakes the answer of the start counts', async () => {
    const store = useSimultaneousInterpretationStore()
    // Both events arrive before the promise resolves. The successful answer that follows must not
    // turn the status back to running.
    recorder.start.mockImplementation(async () => {
      tell('status', { status: 'recording' })
      tell('status', { status: 'idle' })
      return { success: true }
    })
    await store.start()
    expect(store.status).toBe('idle')
  })

  it('has saved a record only once the service says so', async () => {
    const store = useSimultaneousInterpretationStore()
    await store.start()
    tell('recordId', { recordId: '1' })
    // Going idle ends the recording but brings no message; that waits for the saved event.
    tell('status', { status: 'idle' })
    expect(toast.success).not.toHaveBeenCalled()
    tell('saved', { recordId: '1' })
    expect(toast.success).toHaveBeenCalledOnce()
  })

  it('tells how a recording has ended only to whoever made it', async () => {
    const user = useUserStore()
    user.$patch({ isLoggedIn: true, session: 'first' })
    await useSimultaneousInterpretationStore().start()
    tell('status', { status: 'idle' })
    // With another session in place, both the saved record and the error have to pass silently.
    user.$patch({ session: 'second' })
    tell('saved', { recordId: '1' })
    tell('error', { code: 'NETWORK_ERROR', isPast: true })
    expect(toast.success).not.toHaveBeenCalled()
    expect(toast.error).not.toHaveBeenCalled()
    user.$patch({ session: 'first' })
    // The event is sent again because the earlier one was dropped, not held back until the first
    // session returned.
    tell('saved', { recordId: '1' })
    expect(toast.success).toHaveBeenCalledOnce()
  })

  it('gets back the source that it had when it refuses another one', async () => {
    const store = useSimultaneousInterpretationStore()
    store.form.audioSourceConfig.mic = false
    // Watchers get to run before the recording starts, so switching the microphone off isn't taken
    // for a change made during it.
    await nextTick()
    await store.start()
    recorder.switchAudioSource.mockResolvedValueOnce({ success: false })
    store.form.audioSourceConfig.mic = true
    // The refusal arrives through a promise, so the form returns to its former value only some
    // time after the change.
    await vi.waitFor(() => expect(store.form.audioSourceConfig.mic).toBe(false))
  })

  it('goes back to paused when it could not resume', async () => {
    const store = useSimultaneousInterpretationStore()
    await store.start()
    store.pause()
    tell('status', { status: 'paused' })
    store.resume()
    // The status changes as soon as resume is called, before the recorder has confirmed anything.
    expect(store.status).toBe('running')
    tell('error', { code: 'START_FAILED', message: '启动录音失败 (code=7)' })
    tell('status', { status: 'paused' })
    expect(store.status).toBe('paused')
  })

  it('hears of new languages and sources while it runs or pauses, and only then', async () => {
    const store = useSimultaneousInterpretationStore()
    // While idle the form alone changes; startRecorder reads the languages from it when the start
    // comes.
    store.form.sourceLang = 'ja-JP'
    await nextTick()
    expect(recorder.switchLanguage).not.toHaveBeenCalled()
    await store.start()
    store.pause()
    store.swapLang()
    store.form.audioSourceConfig.system = false
    await nextTick()
    const pair = { sourceLang: 'cmn-Hans-CN', targetLang: 'ja-JP' }
    // The swap turns ja-JP and cmn-Hans-CN around, and the recorder hears of the new pair in a
    // single call.
    expect(recorder.switchLanguage.mock.calls).toEqual([[pair]])
    // With the system sound off and the microphone on, captureOf yields type 2. An undefined
    // inputDevice doesn't matter, since toEqual ignores undefined properties.
    expect(recorder.switchAudioSource.mock.calls).toEqual([[{ recordType: 2 }]])
  })

  it('hears of what is chosen while its start has to wait', async () => {
    const store = useSimultaneousInterpretationStore()
    // This start never answers. The recorder has already been given the old choices by then, so
    // later ones must be sent as switches.
    recorder.start.mockReturnValue(new Promise(() => {}))
    void store.start()
    await vi.waitFor(() => expect(recorder.start).toHaveBeenCalled())
    store.setSourceLang('ja-JP')
    store.form.audioSourceConfig.system = false
    await nextTick()
    const pair = { sourceLang: 'ja-JP', targetLang: 'cmn-Hans-CN' }
    expect(recorder.switchLanguage.mock.calls).toEqual([[pair]])
    expect(recorder.switchAudioSource.mock.calls).toEqual([[{ recordType: 2 }]])
  })

  it('is paused after five minutes in which nobody has spoken, whatever the clock says', async () => {
    const store = useSimultaneousInterpretationStore()
    store.onAutoPause = vi.fn()
    await store.start()
    vi.advanceTimersByTime(200_000)
    // Even an update without paragraphs counts as voice activity, so the silence is measured anew
    // from second 200.
    tell('paragraphs', { source: { from: 0, paragraphs: [] }, target: { from: 0, paragraphs: [] } })
    // The date jumps by an hour, but performance.now, by which the silence is measured, doesn't
    // move with it.
    vi.setSystemTime(Date.now() + 3_600_000)
    vi.advanceTimersByTime(299_000)
    expect(store.status).toBe('running')
    vi.advanceTimersByTime(1000)
    expect(store.status).toBe('paused')
    // 200 seconds before the update and 300 after it make 500, which is 8 minutes and 20 seconds.
    // The hour added to the clock isn't counted.
    expect(store.recordedDuration).toBe('08:20')
    expect(store.onAutoPause).toHaveBeenCalledOnce()
  })
})

it('keeps the settings, but not the microphone, which may be gone', async () => {
  const store = useSimultaneousInterpretationStore()
  store.form.audioSourceConfig.micDevice = 'Desk Microphone'
  store.setBgColor('#eef4fa')
  // The settings are written to storage only after the change, so the second store must not be
  // created before this tick.
  await nextTick()
  setActivePinia(createPinia())
  const { form, subtitle } = useSimultaneousInterpretationStore()
  expect(form.audioSourceConfig.micDevice).toBe('')
  expect(subtitle).toMatchObject({ bgColor: '#eef4fa', fontColor: '#0078ff' })
})

it('begins with the defaults in place of settings that are of no use', () => {
  // This store is created while storage is still empty, so it supplies the defaults to compare
  // with.
  const { form, effectiveBgColor } = useSimultaneousInterpretationStore()
  // Fields are judged one by one: the numeric colour and the null opacity give way to defaults,
  // while the font size of 32 is kept.
  localStorage.setItem('si_subtitle_config', '{ "bgColor": 5, "bgOpacity": null, "fontSize": 32 }')
  const stored = { sourceLang: 5, audioSourceConfig: { mic: null } }
  localStorage.setItem('si_form_config', JSON.stringify(stored))
  setActivePinia(createPinia())
  const store = useSimultaneousInterpretationStore()
  expect(store.form).toEqual(form)
  expect(store.effectiveBgColor).toBe(effectiveBgColor)
  expect(store.subtitle.fontSize).toBe(32)
})

// Surrounding spaces are ignored, short hex digits are doubled, and an opacity of 2 is capped at
// 1. A colour name can't be taken apart, so it comes back unchanged.
it.each([
  [' #fff ', 0.5, 'rgba(255, 255, 255, 0.5)'],
  ['#eef4fa', 2, 'rgba(238, 244, 250, 1)'],
  ['rgba(1,2 ,3, 0.9)', 0, 'rgba(1, 2, 3, 0)'],
  ['tomato', 0.5, 'tomato'],
])('makes %s transparent', (color, opacity, result) => {
  expect(applyOpacity(color, opacity)).toBe(result)
})
