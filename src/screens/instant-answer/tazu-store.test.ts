// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'

/** A shell that answers when the test says so. */
const shell = vi.hoisted(() => {
  // Holds one listener per event name; a later subscription to the same name replaces the earlier
  // one.
  const listeners: Record<string, (event: never) => void> = {}
  const orders = {
    start: vi.fn(),
    stop: vi.fn(),
    pause: vi.fn(),
    resume: vi.fn(),
    cancelAnswer: vi.fn(),
    changeLanguage: vi.fn(),
    // A plain function, so that resetting the mocks leaves it returning a promise.
    log: async () => {},
  }
  // Any property that is not one of the orders is taken for a subscription: calling it files the
  // listener under the property's own name, which is the name tell needs.
  const tazu = new Proxy(orders, {
    get: (known, name: keyof typeof orders) =>
      known[name] ??
      ((listener: (event: never) => void) => {
        listeners[name] = listener
      }),
  })
  return {
    ...orders,
    tazu,
    // An event without a listener is dropped silently, so a misspelt name shows up only in a
    // failed expectation.
    tell: (name: string, event: unknown) => listeners[name]?.(event as never),
  }
})
// The mock is hoisted above the imports, which is why the shell it refers to has to be made inside
// vi.hoisted.
vi.mock('../foundation/bridge', () => ({ desktopBridge: { tazu: shell.tazu }, isDesktopApp: true }))
vi.mock('../foundation/toast', () => ({
  toast: { success: vi.fn(), warning: vi.fn(), error: vi.fn() },
  untilClosed: {},
}))
const service = vi.hoisted(() => ({
  checkSensitiveWord: vi.fn(),
  createSessionContext: vi.fn(),
  querySessionContext: vi.fn(),
  retrySessionContext: vi.fn(),
  confirmSessionContext: vi.fn(),
  createInterviewSession: vi.fn(),
}))
vi.mock('./api', () => service)
/**
 * Loaded only after the mocks are declared, so the toast here is the very same fake that the store
 * calls.
 */
const { toast } = await import('../foundation/toast')
const { useTazuStore } = await import('./tazu-store')

const { tell } = shell
const options = { language: 'en', outputDevice: 'default' } as const
let store: ReturnType<typeof useTazuStore>

beforeEach(() => {
  // The reset comes first because it also removes the default replies, which are set again below;
  // unused one-time replies can't leak into the next test either.
  vi.resetAllMocks()
  vi.spyOn(console, 'error').mockReturnValue(undefined)
  vi.useFakeTimers()
  localStorage.clear()
  setActivePinia(createPinia())
  service.createInterviewSession.mockResolvedValue({ sessionId: 'one', wsPath: '/answers' })
  for (const order of ['start', 'stop', 'pause', 'resume', 'changeLanguage'] as const)
    shell[order].mockResolvedValue({ success: true })
  store = useTazuStore()
  // With an empty storage the store would begin with 'zh', and each start with the 'en' of the
  // options would send a change of language.
  store.currentLanguage = options.language
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.useRealTimers()
})

/**
 * The async variant also lets pending promises settle between timers, so seconds(0) serves to
 * flush replies without moving the clock.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)
const hear = (seq: number, text: string) => tell('onAsrPartial', { seq, text })
const answers = () => store.qaList.map(({ question, qaId, status }) => [question, qaId, status])

describe('a session', () => {
  it('counts its seconds while it records, and is paused after ten minutes without a voice', async () => {
    await store.startRecording(options)
    await seconds(300)
    await store.pauseRecording()
    await seconds(300)
    await store.resumeRecording()
    // The 300 seconds of the pause don't count: 300 + 599 = 899. The silence is measured anew from
    // the resume, or the limit of 600 would have been reached after another 300.
    await seconds(599)
    expect([store.status, store.recordedSeconds]).toEqual(['recording', 899])
    // This is the 600th silent second since the resume.
    await seconds(1)
    expect([store.status, store.abnormalStatus]).toEqual(['paused', 'empty'])

    await store.resumeRecording()
    hear(1, 'Hello')
    // Longer than the ten minutes, yet nothing is paused: one utterance after the resume is enough
    // to lift the limit.
    await seconds(700)
    expect([store.status, store.abnormalStatus]).toEqual(['recording', undefined])
  })

  it('shows what is true when a pause fails', async () => {
    await store.startRecording(options)
    // The error event arrives while the order is still under way, and the order itself then
    // reports success. The event has to win.
    shell.pause.mockImplementationOnce(async () => {
      tell('onError', { code: 'PAUSE_FAILED', message: 'busy' })
      return { success: true }
    })
    await store.pauseRecording()
    expect(store.status).toBe('recording')
    expect(toast.error).toHaveBeenCalledOnce()
    // The clock must be running again as well, not just the status.
    await seconds(2)
    expect(store.recordedSeconds).toBe(2)
    await store.pauseRecording()
    expect(store.status).toBe('paused')
  })

  it('stays when its end fails, and ends the next time', async () => {
    await store.startRecording(options)
    // Only the first stop is refused; the second gets the default reply from beforeEach.
    shell.stop.mockResolvedValueOnce({ success: false, error: 'held' })
    expect(await store.stopRecording()).toBe(false)
    expect(store.isLive).toBe(true)
    expect(await store.stopRecording()).toBe(true)
    expect([store.isLive, store.status]).toEqual([false, 'stopped'])
  })

  it.each([
    [true, 'success'],
    [false, 'error'],
  ] as const)(
    'lets go of the page before the service has all of it (%s: %s)',
    async (isSaved, kind) => {
      await store.startRecording(options)
      // The executor of the promise below runs at once, so from then on this name holds its
      // resolver and the test decides when the shell replies.
      let answer = (_: object) => {}
      shell.stop.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
      const stopped = store.stopRecording()
      // The shell's reply is still outstanding; the status event alone has to let stopRecording
      // finish.
      tell('onStatusChanged', 'stopped')
      expect(await stopped).toBe(true)
      // Asked before the reset, so that the announcement belongs to the first session even though
      // the reply comes when the second one is running.
      const announced = store.announceEnd()
      store.reset()
      await store.startRecording(options)
      answer({ success: true, isSaved })
      await announced
      expect(toast[kind]).toHaveBeenCalledOnce()
      // The late reply of the first session must not end the second.
      expect(store.isLive).toBe(true)
    },
  )

  it('is still known to be saved when the next one does not begin', async () => {
    await store.startRecording(options)
    shell.stop.mockResolvedValueOnce({ success: true, isSaved: true })
    // Here the session ends from the shell's side, without stopRecording having been called.
    tell('onSessionEnded', { sessionId: 'one' })
    await seconds(0)
    service.createInterviewSession.mockRejectedValueOnce(new Error())
    expect(await store.startRecording(options)).toBe(false)
    await store.stopRecording()
    // Forgets what the failed start may have shown, so that the checks below see only what
    // announceEnd says.
    vi.mocked(toast.error).mockClear()
    await store.announceEnd()
    expect(toast.success).toHaveBeenCalledOnce()
    expect(toast.error).not.toHaveBeenCalled()
  })

  it('answers in the language that was chosen while it was being made', async () => {
    const started = store.startRecording(options)
    store.setLanguage('zh')
    expect(await started).toBe(true)
    // Exactly one order: setLanguage sends none while the session is still being made, and
    // startRecording makes up for it once it sees that 'zh' differs from the 'en' it began with.
    expect(shell.changeLanguage.mock.calls).toEqual([[{ language: 'zh' }]])
  })

  it('does not begin when it has been ended while the service was slow', async () => {
    let answer = (_: object) => {}
    service.createInterviewSession.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
    const started = store.startRecording(options)
    await store.stopRecording()
    // Nobody is to be told of a service that stays silent.
    expect(service.createInterviewSession.mock.lastCall![1].aborted).toBe(true)
    // The service replies after all, and the reply must no longer lead to a start in the shell.
    answer({ sessionId: 'one', wsPath: '/answers' })
    expect(await started).toBe(false)
    expect(shell.start).not.toHaveBeenCalled()
  })

  it('is paused by a lost connection, with one warning', async () => {
    await store.startRecording(options)
    // Without the fatal mark an error leaves the recording as it is.
    tell('onError', { code: 'SEND_FAILED', message: '' })
    expect(store.status).toBe('recording')
    tell('onError', { code: 'WS_CLOSED', message: 'lost', fatal: true })
    expect([store.status, store.abnormalStatus]).toEqual(['paused', 'network'])
    // The store itself orders the pause, since the shell has only reported the loss.
    expect(shell.pause).toHaveBeenCalledOnce()
    expect(toast.warning).toHaveBeenCalledOnce()
  })

  it('leaves no trace of late events after its end', async () => {
    await store.startRecording(options)
    await store.stopRecording()
    store.reset()
    // Both events come after the reset; the first would otherwise add a question, the second would
    // change the status from 'idle' to 'stopped'.
    hear(1, 'Hello')
    tell('onStatusChanged', 'stopped')
    expect([store.status, store.qaList]).toEqual(['idle', []])
  })
})

describe('questions and answers', () => {
  // Returns the promise of the start, so Vitest waits for the session before each test.
  beforeEach(() => store.startRecording(options))

  it('stay together, though the next question begins before an answer', () => {
    hear(1, 'Who')
    tell('onTranscription', { seq: 1, text: 'Who are you?' })
    hear(2, 'Why')
    // The words match the first question exactly, so the answer goes there although a newer
    // question is open.
    tell('onAnswerStart', { qaId: 'a', question: 'Who are you?', modelName: 'm' })
    hear(2, 'Why now?')
    // These words were never heard, so the answer falls to the latest question without one, which
    // is 'Why now?'.
    tell('onAnswerStart', { qaId: 'b', question: 'as the service spells it', modelName: 'm' })
    tell('onAnswerChunk', { qaId: 'a', delta: 'I ' })
    tell('onAnswerCancelled', { qaId: 'a', reason: 'user_stop' })
    tell('onAnswerDone', { qaId: 'b', answer: 'Because.' })
    // No question is open now, so this answer brings its own entry; its repetition with the same
    // qaId is ignored.
    tell('onAnswerStart', { qaId: 'c', question: 'And then?', modelName: 'm' })
    tell('onAnswerStart', { qaId: 'c', question: 'And then?', modelName: 'm' })
    hear(4, 'What')
    // The words match a question that already has answer 'a'. The new answer gets an entry of its
    // own and must not be given to 'What', which is open but has other words.
    tell('onAnswerStart', { qaId: 'd', question: 'Who are you?', modelName: 'm' })
    expect(answers()).toEqual([
      ['Who are you?', 'a', 'cancelled'],
      ['Why now?', 'b', 'completed'],
      ['And then?', 'c', 'streaming'],
      ['What', '', 'streaming'],
      ['Who are you?', 'd', 'streaming'],
    ])
    // A cancelled answer keeps the piece it had, and the final text of 'b' counts although no
    // piece of it ever came.
    expect(store.qaList.map(({ answer }) => answer)).toEqual(['I ', 'Because.', '', '', ''])
  })

  it('stop growing with the connection or the session, and go on where the service does', async () => {
    for (const qaId of ['a', 'b', 'c']) {
      tell('onAnswerStart', { qaId, question: qaId, modelName: 'm' })
      tell('onAnswerChunk', { qaId, delta: 'One' })
    }
    // The final text takes the place of the pieces: 'One' becomes 'One.', not 'OneOne.'.
    tell('onAnswerDone', { qaId: 'a', answer: 'One.' })
    tell('onError', { code: 'WS_CLOSED', message: 'lost', fatal: true })
    // The loss interrupts 'b' and 'c' but not the completed 'a'; a further piece sets only 'c'
    // streaming again.
    tell('onAnswerChunk', { qaId: 'c', delta: ' two' })
    expect(store.qaList.map(({ answer, status }) => [answer, status])).toEqual([
      ['One.', 'completed'],
      ['One', 'interrupted'],
      ['One two', 'streaming'],
    ])
    await store.stopRecording()
    expect(store.isAnswerGenerating).toBe(false)
  })

  it('need a numbered utterance; other speech only counts as a voice', () => {
    // A number of 0 makes noteSpeech return early, so the list stays empty while the partial text
    // is still shown.
    hear(0, 'Good morning')
    expect([answers(), store.currentPartialText]).toEqual([[], 'Good morning'])
  })
})

describe('the framework', () => {
  const draft = (draftText: string) => ({ status: 'PARSED', draftText })

  beforeEach(async () => {
    service.checkSensitiveWord.mockResolvedValue({ passed: true })
    service.createSessionContext.mockResolvedValue({ contentId: 'first' })
    service.retrySessionContext.mockResolvedValue({ contentId: 'second', remainingRetries: 2 })
    // The spaces around the text are there on purpose: a later test expects 'My background'
    // without them.
    await store.submitQuestion('  My background ')
  })

  it('shows only the latest draft, though an older one arrives last', async () => {
    let answerFirst = (_: object) => {}
    // The first draft hangs until the test releases it, while every other id is answered at once.
    service.querySessionContext.mockImplementation((id: string) =>
      id === 'first'
        ? new Promise(resolve => (answerFirst = resolve))
        : Promise.resolve(draft('New')),
    )
    const first = store.generateFramework()
    await seconds(1)
    const second = store.retryFramework('missing_info')
    await seconds(1)
    // By now the retry has delivered 'New', so this reply belongs to an overtaken request and must
    // change nothing.
    answerFirst(draft('Old'))
    await Promise.all([first, second])
    expect([store.frameworkContent, store.remainingRetries, store.isGenerating]).toEqual([
      'New',
      2,
      false,
    ])
  })

  it('gives way to the own words when the service never gets ready', async () => {
    service.querySessionContext.mockResolvedValue({ status: 'PARSING' })
    const generated = store.generateFramework()
    await seconds(29)
    expect(store.isGenerating).toBe(true)
    await seconds(1)
    await generated
    // Thirty queries within thirty seconds are the limit; after 29 seconds it was still trying.
    expect(service.querySessionContext).toHaveBeenCalledTimes(30)
    expect([store.frameworkContent, store.fullGeneratedContent]).toEqual(['My background', ''])
    expect(toast.error).toHaveBeenCalledOnce()
  })

  it('leaves nothing to whoever comes next, though its replies are late', async () => {
    let answer = (_: object) => {}
    // Each call makes a new promise and points the resolver at it, so answer always releases the
    // latest one.
    const late = () => new Promise(resolve => (answer = resolve))
    service.checkSensitiveWord.mockReturnValueOnce(late())
    const submitted = store.submitQuestion('Another background')
    store.reset()
    // The reset clears the flag at once, without waiting for the outstanding check.
    expect(store.isCheckingSensitive).toBe(false)
    answer({ passed: true })
    expect([await submitted, store.question]).toEqual([false, ''])

    store.frameworkContent = 'Mine'
    service.confirmSessionContext.mockReturnValueOnce(late())
    const confirmed = store.confirmFramework()
    store.reset()
    answer({ profileId: 'p' })
    expect([await confirmed, store.profileId]).toEqual([false, ''])
    // An overtaken reply is not a failure, so the user hears nothing of it.
    expect(toast.error).not.toHaveBeenCalled()
  })

  it('is forgotten when it is given up, and confirmed as the user has left it', async () => {
    service.querySessionContext.mockResolvedValue(draft('Draft'))
    const generated = store.generateFramework()
    await seconds(0.5)
    // Given up before the draft could be shown; the two seconds after it give a late draft the
    // time to appear if it were not dropped.
    store.abortGenerating()
    await seconds(2)
    await generated
    expect(store.frameworkContent).toBe('')
    // With no framework there is nothing to confirm, which counts as success. The start button
    // relies on this, as it begins only after a true.
    expect([await store.confirmFramework(), store.profileId]).toEqual([true, ''])

    // A reply without a profileId counts as a failure, and the edited text can be confirmed again.
    service.confirmSessionContext.mockResolvedValueOnce({})
    store.frameworkContent = 'Edited '
    expect(await store.confirmFramework()).toBe(false)
    service.confirmSessionContext.mockResolvedValueOnce({ profileId: 'p' })
    expect([await store.confirmFramework(), store.profileId]).toEqual([true, 'p'])
    // The text goes out as the user left it, with its trailing space, and under the id that was
    // given before the generation was aborted.
    expect(service.confirmSessionContext.mock.lastCall![0]).toEqual({
      contentId: 'first',
      confirmedText: 'Edited ',
    })
  })
})
