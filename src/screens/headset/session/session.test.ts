// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type {
  AiSimulCommandResult,
  AiSimulSessionEvent,
  AiSimulSnapshot,
  AiSimulTranscriptItem,
} from '@/shell/bridge/contract'
import { setLang } from '../../foundation/locales'
import { idleSnapshot } from './snapshot'

/** An engine that holds one state, and answers as the test says. */
const engine = vi.hoisted(() => ({
  getSnapshot: vi.fn(),
  start: vi.fn(),
  pause: vi.fn(),
  resume: vi.fn(),
  stop: vi.fn(),
  updateLanguage: vi.fn(),
  updateListening: vi.fn(),
  onEvent: vi.fn(),
}))
/**
 * Hoisted along with the mock factories that hand it out. The tests share this one object and may
 * alter it: a different `session` stands for another user having logged in.
 */
const user = vi.hoisted(() => ({
  isLoggedIn: true,
  session: 's1' as string | null,
  userInfo: { userid: 'u1' },
  expire: vi.fn(),
}))
const api = vi.hoisted(() => ({
  queryAiSimulTimeLimit: vi.fn(),
  queryAiSimulGreeting: vi.fn(),
  queryAiSimulRealtimeVoiceSwitch: vi.fn(),
  updateAiSimulRealtimeVoiceSwitch: vi.fn(),
  checkAiSimulLangConfig: vi.fn(async () => undefined),
}))
vi.mock('../../foundation/bridge', () => ({
  desktopBridge: { aiSimultaneousInterpretation: engine, lang: { updateLang: vi.fn() } },
  isDesktopApp: true,
}))
vi.mock('../../foundation/user-store', () => ({ useUserStore: () => user }))
vi.mock('../../foundation/toast', () => ({
  toast: { success: vi.fn(), warning: vi.fn(), error: vi.fn() },
}))
vi.mock('../api', () => api)
// The list comes from the packaged JSON, so the language store can initialize without a request.
vi.mock('../languages/config', async () => {
  const { createEarbudLanguages } = await import('@/assets/languages/earbuds.mjs')
  const list = await import('@/assets/languages/languages.json')
  return { loadPackagedConfig: async () => createEarbudLanguages(list.default, '1') }
})
const { toast } = await import('../../foundation/toast')
const { useAiSimulLanguageListStore } = await import('../languages/language-list-store')
const { CALLED_OFF, useAiSimulSessionStore } = await import('./session-store')

/**
 * Replaced and never changed in place, so a test can keep an earlier state merely by holding the
 * reference, as `old` does below.
 */
let state: AiSimulSnapshot
/**
 * Set when the store subscribes through `onEvent`, so `openStore` has to come before `run`, `end`
 * or a direct `emit`.
 */
let emit: (event: AiSimulSessionEvent) => void

const ok = (): AiSimulCommandResult => ({ ok: true, snapshot: state })
/**
 * Takes the state at the moment it is called. Given to `mockResolvedValue`, it therefore carries
 * the snapshot from when the test was arranged, not from when the engine answers.
 */
const refused = (code: string, recoverable = true): AiSimulCommandResult => ({
  ok: false,
  error: { code, message: 'technical words', recoverable },
  snapshot: state,
})

/**
 * The id follows from the order, so a second turn with the same order replaces the first. Odd
 * orders are local and even ones remote; fractions fall between two turns, and 12.5 counts as
 * local because 12.5 % 2 is 0.5.
 */
const turn = (order: number, text = `${order}`): AiSimulTranscriptItem => ({
  turnId: `turn-${order}`,
  order,
  kind: 'speech',
  side: order % 2 ? 'local' : 'remote',
  sourceLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  sourceText: text,
  translatedText: text,
  sourceFinal: true,
  translatedFinal: true,
})

/** What the engine does with a change of its transcript; answers the event. */
function change(upserts: AiSimulTranscriptItem[], removedTurnIds: string[] = []) {
  // Moves only the engine's state. The store hears of it when the test emits the answer, and
  // leaving that out is how a missed patch is played.
  const known = new Map(state.transcriptItems.map(item => [item.turnId, item]))
  for (const id of removedTurnIds) known.delete(id)
  for (const item of upserts) known.set(item.turnId, item)
  // The revision that the patch builds on. A store standing at another one can tell that something
  // is missing in between.
  const baseRevision = state.transcriptRevision
  const revision = baseRevision + 1
  const transcriptItems = [...known.values()].sort((a, b) => a.order - b.order)
  state = { ...state, transcriptItems, transcriptRevision: revision }
  return { type: 'transcriptPatch', baseRevision, revision, upserts, removedTurnIds } as const
}

/**
 * Changes the state before it tells of it, so a snapshot asked for in response already has the new
 * status.
 */
const run = (status: AiSimulSnapshot['status'] = 'running') => {
  state = { ...state, status }
  emit({ type: 'status', status, canResume: true, translationElapsedMs: 0 })
}

beforeEach(() => {
  // Forgets the calls but keeps the implementations, which is why those that tests override are
  // set again below.
  vi.clearAllMocks()
  localStorage.clear()
  sessionStorage.clear()
  setLang('en-us')
  state = idleSnapshot()
  user.session = 's1'
  // It reads the state when the request arrives.
  engine.getSnapshot.mockImplementation(() => Promise.resolve().then(() => structuredClone(state)))
  // Catches the store's listener, through which the tests then speak as the engine.
  engine.onEvent.mockImplementation(listener => {
    emit = listener
    return () => {}
  })
  for (const command of ['start', 'pause', 'resume', 'stop'] as const) {
    engine[command].mockImplementation(async () => ok())
  }
  engine.updateLanguage.mockImplementation(async () => ok())
  // Takes the listening as a whole and merges nothing, so an update built on an outdated value
  // would undo the one before it.
  engine.updateListening.mockImplementation(async listening => {
    state = { ...state, listening }
    return ok()
  })
  api.queryAiSimulTimeLimit.mockResolvedValue(3_600_000)
  api.queryAiSimulGreeting.mockImplementation(async code => `hello ${code}`)
  api.updateAiSimulRealtimeVoiceSwitch.mockResolvedValue(undefined)
  // A new Pinia gives each test stores of its own; they must be fetched after this, not at the top
  // of the file.
  setActivePinia(createPinia())
})

async function openStore() {
  const store = useAiSimulSessionStore()
  await store.initialize()
  await useAiSimulLanguageListStore().initialize()
  return store
}

describe('the transcript', () => {
  // Patch 150 leads from revision 150 to 151 and is withheld. The next one builds on 151 while the
  // store is still at 150, which reveals the gap.
  it('equals that of the engine after one request, when a change of 300 turns is missed', async () => {
    const store = await openStore()
    run()
    // The loop never yields, so the request made at the gap reads the state only once all 300
    // turns are in. The patches that arrive meanwhile must not cause further requests.
    for (let order = 0; order < 300; order++) {
      const patch = change([turn(order)])
      if (order !== 150) emit(patch)
    }
    await flushPromises()
    // One call belongs to `initialize`, the other to the gap.
    expect(engine.getSnapshot).toHaveBeenCalledTimes(2)
    expect(store.snapshot.transcriptItems).toEqual(state.transcriptItems)

    // The patch replaces turn 200, appends 299.5, puts 12.5 between 12 and 13 and removes turn 3.
    // Turn 0 must remain the very same object, which a transcript copied anew would not give.
    const untouched = store.transcriptItems[0]
    emit(change([turn(200, 'said better'), turn(299.5), turn(12.5)], ['turn-3']))
    expect(store.transcriptItems).toEqual(state.transcriptItems)
    expect(store.transcriptItems[0]).toBe(untouched)
  })

  it('asks again when the answer is older than what it has missed', async () => {
    const store = await openStore()
    run()
    const old = state
    change([turn(1)])
    // Set after `openStore`, so it answers the request caused by the gap. It is at revision 0
    // while the patch leads to 2, hence a third call, which gets the current state.
    engine.getSnapshot.mockResolvedValueOnce(old)
    emit(change([turn(2)]))
    await flushPromises()
    expect(engine.getSnapshot).toHaveBeenCalledTimes(3)
    expect(store.transcriptItems).toHaveLength(2)
  })

  it('does not go back with the reply of a command', async () => {
    const store = await openStore()
    run()
    // Paused, but still at revision 0, while the store has reached 1 by the time the reply comes.
    // The status is to be taken from it and the transcript is not.
    const old = { ...state, status: 'paused' as const }
    emit(change([turn(1)]))
    engine.pause.mockResolvedValue({ ok: true, snapshot: old })
    await store.pause()
    expect(store.snapshot).toMatchObject({ status: 'paused', transcriptRevision: 1 })
    // `source` shows the remote side, and turn 1 is local, so nothing is left.
    store.displayContent = 'source'
    expect(store.transcriptItems).toEqual([])
  })
})

describe('the start', () => {
  it('sends what was chosen', async () => {
    const store = await openStore()
    await store.updateListening('peer', 'translated')
    await store.updateVoiceCloneSetting(true)
    await store.start('legal')
    expect(engine.start).toHaveBeenCalledWith({
      sourceLang: 'en-US',
      targetLang: 'cmn-Hans-CN',
      domain: 'legal',
      durationLimitMs: 3_600_000,
      login: { uid: 'u1', session: 's1' },
      listening: { self: 'bilingual', peer: 'translated' },
      voice: {
        roleReplicationEnabled: true,
        sourceLanguage: { voiceName: 'catherine', speed: 50 },
        targetLanguage: { voiceName: 'amy', speed: 50 },
      },
      greeting: { enabled: true, text: 'hello en-US', localText: 'hello cmn-Hans-CN' },
    })
    // The second start differs in two ways: no greeting, and French as the source. The account's
    // voice switch is still on, yet the engine is to be told not to replicate voices for this
    // pair.
    store.greetingEnabled = false
    useAiSimulLanguageListStore().changeSourceLang('fr-FR')
    // Drops the calls of the first start, so that the check below concerns the second alone.
    api.queryAiSimulGreeting.mockClear()
    await store.start('general')
    expect(api.queryAiSimulGreeting).not.toHaveBeenCalled()
    expect(engine.start).toHaveBeenLastCalledWith(
      expect.objectContaining({
        greeting: { enabled: false },
        voice: expect.objectContaining({ roleReplicationEnabled: false }),
      }),
    )
  })

  it('waits to hear whether the account wants its voices cloned', async () => {
    const store = await openStore()
    // The promise assigns its `resolve` here as soon as it is created, before any request is made.
    // The first value only gives the variable its type.
    let answer = (_: boolean) => {}
    api.queryAiSimulRealtimeVoiceSwitch.mockReturnValue(new Promise(resolve => (answer = resolve)))
    void store.initializeVoiceCloneSetting()
    const started = store.start('general')
    // Lets the start run as far as it can without the answer. Answering at once would not show
    // that it waits.
    await flushPromises()
    answer(true)
    await started
    const voice = expect.objectContaining({ roleReplicationEnabled: true })
    expect(engine.start).toHaveBeenCalledWith(expect.objectContaining({ voice }))
  })

  // Each `arrange` runs after `openStore`, so the failure meets the start and not the
  // initialization.
  it.each([
    [
      'without a limit',
      () => api.queryAiSimulTimeLimit.mockResolvedValue(undefined),
      /not available yet/,
    ],
    [
      'when a request fails',
      () => api.queryAiSimulTimeLimit.mockRejectedValue(new Error('no way')),
      /no way/,
    ],
    [
      'when the engine refuses',
      () => engine.start.mockResolvedValue(refused('070007')),
      /Log in again/,
    ],
  ])('fails with words for the user %s', async (_, arrange, message) => {
    const store = await openStore()
    arrange()
    const result = await store.start('general')
    // A start that succeeds gives `false` here, which `toMatch` rejects, so the line also checks
    // that it failed.
    expect(!result.ok && result.error.message).toMatch(message)
    expect(store.loading).toBe(false)
    // Only the pattern of the last row matches these words, so the login expires once there and
    // not at all in the other two.
    expect(user.expire).toHaveBeenCalledTimes(message.test('Log in again') ? 1 : 0)
  })

  // Both interfere while the time limit is still awaited, so the start has to notice on its return
  // and must not reach the engine.
  it.each([
    ['a stop', async (store: ReturnType<typeof useAiSimulSessionStore>) => store.stop('logout')],
    ['another user', () => (user.session = 's2')],
  ])('is called off by %s that comes first', async (_, interfere) => {
    const store = await openStore()
    let answer = (_: number) => {}
    api.queryAiSimulTimeLimit.mockReturnValue(new Promise(resolve => (answer = resolve)))
    const started = store.start('general')
    await flushPromises()
    await interfere(store)
    answer(1000)
    expect(await started).toMatchObject({ ok: false, error: { code: CALLED_OFF } })
    expect(engine.start).not.toHaveBeenCalled()
  })

  it('is called off by a stop that reaches the engine after it', async () => {
    const store = await openStore()
    let answer = (_: unknown) => {}
    engine.start.mockReturnValue(new Promise(resolve => (answer = resolve)))
    const started = store.start('general')
    // Brings the start as far as the engine, so that the stop comes second. The engine's own
    // refusal must then give way to `CALLED_OFF`.
    await flushPromises()
    await store.stop()
    answer(refused('unknown'))
    expect(await started).toMatchObject({ ok: false, error: { code: CALLED_OFF } })
  })
})

describe('another language during a session', () => {
  it('goes to the engine, and back when it is refused', async () => {
    const store = await openStore()
    const languages = useAiSimulLanguageListStore()
    run()
    // Refuses only the first update; the way back to `en-US` meets the default and succeeds. The
    // user is told once.
    engine.updateLanguage.mockResolvedValueOnce(refused('networkError'))
    languages.changeSourceLang('fr-FR')
    await flushPromises()
    expect(languages.sourceLang).toBe('en-US')
    expect(engine.updateLanguage.mock.calls.map(([update]) => update.sourceLang)).toEqual([
      'fr-FR',
      'en-US',
    ])
    expect(toast.error).toHaveBeenCalledOnce()
    expect(store.loading).toBe(false)
  })

  it('is not tried for ever where the way back fails too', async () => {
    await openStore()
    run()
    // Refuses every update, the way back included. Two calls are the limit, and the list still
    // shows the former language.
    engine.updateLanguage.mockResolvedValue(refused('networkError'))
    useAiSimulLanguageListStore().changeTargetLang('fr-FR')
    await flushPromises()
    expect(engine.updateLanguage).toHaveBeenCalledTimes(2)
    expect(useAiSimulLanguageListStore().targetLang).toBe('cmn-Hans-CN')
  })

  it('waits for a session that begins or connects anew', async () => {
    const store = await openStore()
    const languages = useAiSimulLanguageListStore()
    let limit = (_: number) => {}
    api.queryAiSimulTimeLimit.mockReturnValue(new Promise(resolve => (limit = resolve)))
    // The engine reports that it is running before it answers the command.
    engine.start.mockImplementation(async () => {
      run()
      return ok()
    })
    const start = store.start('general')
    await flushPromises()
    // Both changes fall into the wait for the time limit. The listening goes along with the start
    // itself, while the swap follows as an update once the session runs.
    languages.swapLanguages()
    await store.updateListening('self', 'translated')
    limit(3_600_000)
    await start
    expect(engine.start).toHaveBeenCalledWith(
      expect.objectContaining({ listening: { self: 'translated', peer: 'bilingual' } }),
    )
    await flushPromises()
    run('reconnecting')
    await flushPromises()
    languages.swapLanguages()
    await flushPromises()
    // Still only the first swap: the one made while reconnecting is held until the status is
    // running again.
    expect(engine.updateLanguage).toHaveBeenCalledTimes(1)
    run()
    await flushPromises()
    expect(engine.updateLanguage.mock.calls.map(([update]) => update.sourceLang)).toEqual([
      'cmn-Hans-CN',
      'en-US',
    ])
  })

  it('does not reach a session that has begun since', async () => {
    await openStore()
    run()
    let greet = (_: string) => {}
    api.queryAiSimulGreeting.mockReturnValue(new Promise(resolve => (greet = resolve)))
    useAiSimulLanguageListStore().swapLanguages()
    await flushPromises()
    // Ends one session and begins another while the greeting for the swap is still awaited. `end`
    // is declared further down, which works because test bodies run after the whole file has been
    // evaluated.
    end()
    run()
    greet('late')
    await flushPromises()
    expect(engine.updateLanguage).not.toHaveBeenCalled()
  })
})

/**
 * Resets the state first, then sends `ended` before the idle status. The transcript revision
 * starts from 0 again.
 */
const end = (reason: 'user' | 'meetingDisconnected' = 'user') => {
  state = idleSnapshot()
  emit({ type: 'ended', reason, twinRecordId: '', recordIds: {}, historySaveStatus: 'complete' })
  emit({ type: 'status', status: 'idle', canResume: false, translationElapsedMs: 0 })
}

it('keeps two changes of the listening that follow each other quickly', async () => {
  const store = await openStore()
  run()
  // The second call is made before the first is answered. As the engine takes the listening whole,
  // the second must already include `self: 'translated'`.
  await Promise.all([
    store.updateListening('self', 'translated'),
    store.updateListening('peer', 'original'),
  ])
  expect(state.listening).toEqual({ self: 'translated', peer: 'original' })
  end()
  expect(store.snapshot).toEqual(idleSnapshot())
})

it('tells of errors that no command has brought about, and of a session that the meeting ended', async () => {
  const store = await openStore()
  run()
  const fail = (code: string, recoverable = true) =>
    emit({ type: 'error', error: { code, message: '', recoverable } })
  // The engine reports the same failure twice, as an event and as the reply. The event must not
  // bring a warning, since the caller gets the reply.
  engine.pause.mockImplementation(async () => {
    fail('networkError')
    return refused('networkError')
  })
  await store.pause()
  fail('deviceDisconnected')
  expect(toast.warning).not.toHaveBeenCalled()
  fail('greetingFailed')
  expect(toast.warning).toHaveBeenCalledWith(expect.stringMatching(/greeting could not be played/))
  fail('070007')
  expect(toast.warning).toHaveBeenCalledWith(expect.stringMatching(/Log in again/))
  // An expired login is announced at once, but the user is logged out only when the session has
  // ended.
  expect(user.expire).not.toHaveBeenCalled()
  end('meetingDisconnected')
  expect(toast.success).toHaveBeenCalledWith('The session was saved to history')
  expect(user.expire).toHaveBeenCalledOnce()
})

it('takes the voice switch back when the account does not keep it', async () => {
  const store = await openStore()
  api.queryAiSimulRealtimeVoiceSwitch.mockResolvedValue(true)
  await store.initializeVoiceCloneSetting()
  // The account refuses the change from on to off, so the switch returns to on, and the call
  // answers `false` instead of throwing.
  api.updateAiSimulRealtimeVoiceSwitch.mockRejectedValue(new Error())
  expect(await store.updateVoiceCloneSetting(false)).toBe(false)
  expect([store.voiceCloneEnabled, store.voiceCloneSettingLoading]).toEqual([true, false])
})
