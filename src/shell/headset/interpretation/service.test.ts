/*
 * Drives the interpretation service through whole sessions against the headset and cloud that the
 * rig simulates. Each test gets a fresh rig, disturbs it with headset events, failing, slow or
 * hanging calls, cut sockets and prepared handshake answers, and then checks the snapshot, the
 * reported statuses and errors, and the records in the cloud. Timers are faked, so a test starts
 * an operation, moves time on with `rig.pass` and only then awaits the promise; awaiting first
 * could wait forever.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createRig, startOptions } from './session-rig'

let rig: ReturnType<typeof createRig>

// The fake timers are installed before the rig is made, so that whatever it schedules is under the
// test's control. Vitest runs the returned function after each test.
beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  rig = createRig()
  return () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
})

/** Sound of one side, in packets. */
function speak(audioType: string, packets: number, sequence = 0) {
  for (let packet = 0; packet < packets; packet++) {
    // Each packet is filled with its number, counted from 1, so the first byte of a payload tells
    // which packet arrived.
    const data = new Uint8Array(320).fill(packet + 1)
    // Sequence numbers go up by 8 per packet: three packets from 0 have 0, 8 and 16.
    rig.headset.hear({ audioType, sequence: sequence + packet * 8, data })
  }
}

const status = () => rig.service.getSnapshot().status

// The near end belongs to the local route and its translation is played at the far end, so each
// side hears the other.
it('carries both sides to each other, and ends with two complete records', async () => {
  expect(await rig.run()).toMatchObject({ ok: true, snapshot: { status: 'running' } })
  expect(rig.logged('sessionStartRequested')).toMatchObject([{ mode: 'test', platform: 'win32' }])
  speak('nearEnd', 3)
  const local = rig.cloud.latest('local')
  const remote = rig.cloud.latest('remote')
  expect(local.headers.at(-1)!.c.param).toMatchObject({ source: ['cmn-Hans-CN'], target: 'en-US' })
  // Frames without a payload, such as the handshake, are filtered out before the order of the
  // packets is compared.
  expect(local.payloads.filter(({ length }) => length > 0).map(([first]) => first)).toEqual([
    1, 2, 3,
  ])
  // The user's sound must not leak into the other route.
  expect(remote.payloads.filter(payload => payload[0] === 1)).toEqual([])

  local.reply({ t: 'iat', r: '你好', pgs: true, iatresulttime: [0, 500] })
  local.reply({ t: 'its', r: 'Hello', pgs: true, itsrinfo: { itsreqtim: [0, 500] } })
  // A last speech frame ends the utterance, which shows up as `isLastFrame` in what the player is
  // fed.
  local.reply({ t: 'tts', l: true }, new Uint8Array(80))
  await rig.pass(10)
  expect(rig.headset.named('player.feed')).toMatchObject([
    [{ audioType: 'farEnd', isLastFrame: true }],
  ])
  expect(rig.service.getSnapshot().transcriptItems).toMatchObject([
    { side: 'local', sourceText: '你好', translatedText: 'Hello', sourceLang: 'cmn-Hans-CN' },
  ])

  const stop = rig.service.stop()
  await rig.pass(500)
  await stop
  expect(rig.ended()).toMatchObject([{ reason: 'user', historySaveStatus: 'complete' }])
  const records = [...rig.cloud.records.values()]
  expect(records.map(({ isClosed }) => isClosed)).toEqual([true, true])
  // One distinct value means that both records carry the same twin ID and so belong together.
  expect(new Set(records.map(({ twin }) => twin)).size).toBe(1)
  expect(rig.headset.isRecording).toBe(false)
  // The login must not turn up anywhere in the log.
  expect(JSON.stringify(rig.log)).not.toContain('secret-login')
})

it('waits for the meeting, and ends with it', async () => {
  rig.headset.workState = 0
  await rig.run()
  expect(status()).toBe('waitingForMeeting')
  // No connection is opened before there is a meeting to interpret.
  expect(rig.cloud.sockets).toEqual([])
  rig.headset.emit('workStateChanged', { state: 4 })
  await rig.pass(100)
  expect(status()).toBe('running')
  rig.headset.emit('workStateChanged', { state: 0 })
  await rig.pass(500)
  expect(status()).toBe('idle')
  expect(rig.ended()).toMatchObject([{ reason: 'meetingDisconnected' }])

  await rig.run()
  rig.headset.emit('workStateChanged', { state: 4 })
  await rig.pass(100)
  // The meeting ends while the session is connecting again; it must still end and not come back
  // through the reconnection.
  rig.cloud.latest('local').cut()
  rig.headset.emit('workStateChanged', { state: 0 })
  await rig.pass(3000)
  expect(status()).toBe('idle')
})

it('waits for the next call when it is resumed after the last one was hung up', async () => {
  await rig.run()
  const pause = rig.service.pause()
  await rig.pass(100)
  await pause
  rig.headset.emit('workStateChanged', { state: 0 })
  // The resume counts as successful although the session stays paused: it is accepted, and takes
  // effect with the next call.
  expect(await rig.service.resume()).toMatchObject({
    ok: true,
    snapshot: { status: 'paused', pauseCause: 'meetingDisconnected' },
  })
  rig.headset.emit('workStateChanged', { state: 4 })
  await rig.pass(100)
  expect(status()).toBe('running')
})

it('finds the call that began while the headset was away', async () => {
  rig.headset.workState = 0
  await rig.run()
  rig.headset.emit('deviceDisconnected', { deviceId: 'headset-1' })
  // The state changes without a `workStateChanged` event, so the service has to ask for it once
  // the headset is back.
  rig.headset.workState = 4
  rig.headset.emit('deviceConnected', { deviceId: 'headset-1', name: 'Headset' })
  await rig.pass(200)
  expect(status()).toBe('running')
})

it('tries to connect four times, each with new records, then says why and lets the next start', async () => {
  // Eight refusals are four attempts with two routes each.
  rig.cloud.handshakes = Array(8).fill('500000')
  const start = rig.service.start(startOptions())
  // The waits add up to 1 + 2 + 4 = 7 seconds, so all four attempts fit into these 8.
  await rig.pass(8000)
  expect(await start).toMatchObject({ ok: false, error: { code: '500000' } })
  expect(rig.logged('startRetryScheduled').map(({ delayMs }) => delayMs)).toEqual([
    1000, 2000, 4000,
  ])
  // Four different twin IDs show that no attempt reuses the records of one that failed.
  expect(
    new Set(rig.cloud.sockets.map(({ headers }) => headers[0]!.c.param.twinrecordid)).size,
  ).toBe(4)
  expect(rig.statuses().at(-1)).toEqual(['idle', undefined])
  expect(rig.headset.isRecording).toBe(false)
  // The prepared refusals are used up, so a new start succeeds and shows that nothing of the
  // failed one is left behind.
  expect(await rig.run()).toMatchObject({ ok: true })
})

it.each([
  ['one connection is cut', () => rig.cloud.latest('local').cut()],
  [
    'both are cut',
    () => {
      rig.cloud.latest('local').cut()
      rig.cloud.latest('remote').cut()
    },
  ],
])('goes on with the same records after %s', async (_, fail) => {
  await rig.run()
  fail()
  await rig.pass(12_000)
  expect(status()).toBe('running')
  expect(rig.cloud.records.size).toBe(2)
  // Two sockets from the start and two from the reconnection: both routes are opened again even if
  // only one was cut.
  expect(rig.cloud.sockets).toHaveLength(4)
  expect(rig.headset.isRecording).toBe(true)
  speak('farEnd', 1, 500)
  // The sound must reach the new connection, not the one that was cut.
  expect(rig.cloud.latest('remote').payloads.at(-1)![0]).toBe(1)
})

it('rests with a reason when nobody answers any more, and can be resumed', async () => {
  await rig.run()
  rig.cloud.handshakes = Array(6).fill('refuse')
  rig.cloud.latest('remote').cut()
  await rig.pass(20_000)
  // The session is paused and not ended, so that the user can go on later with the same session.
  expect(rig.statuses().at(-1)).toEqual(['paused', 'networkError'])
  expect(rig.errors()).toMatchObject([{ code: 'networkError' }])
  const resume = rig.service.resume()
  await rig.pass(100)
  expect(await resume).toMatchObject({ ok: true, snapshot: { status: 'running' } })
})

it.each([
  ['the user wants it', 'user', 'partial', () => rig.service.pause()],
  ['the network is gone', 'networkError', 'complete', () => rig.service.pause('networkError')],
  ['nobody has spoken', 'noContent', 'complete', () => rig.pass(5 * 60_000)],
] as const)(
  'keeps a session that pauses because %s, though the service confirms no end',
  async (_, cause, historySaveStatus, pause) => {
    await rig.run()
    // From here on the service leaves the end of a paused connection unconfirmed.
    rig.cloud.confirmsPauses = false
    void pause()
    // Long enough for the five minutes of silence in the third case plus the 8 seconds that a
    // connection waits for its closing reply.
    await rig.pass(5 * 60_000 + 9000)
    expect(rig.service.getSnapshot()).toMatchObject({
      status: 'paused',
      pauseCause: cause,
      canResume: true,
    })
    void rig.service.resume()
    await rig.pass(100)
    expect(status()).toBe('running')
    void rig.service.stop()
    await rig.pass(500)
    // A pause by the user without confirmation leaves a partial history, while the other two
    // causes still end with a complete one.
    expect(rig.ended()).toMatchObject([{ historySaveStatus }])
  },
)

it('says that the session is over when the headset does not let it pause', async () => {
  await rig.run()
  rig.headset.hanging.add('recorder.pause')
  const pause = rig.service.pause()
  await rig.pass(30_000)
  // The state of the headset is unknown after a pause that never returned, so the session is given
  // up instead of being offered for resuming.
  expect(await pause).toMatchObject({ error: { recoverable: false }, snapshot: { status: 'idle' } })
})

it('does not count the time after a resume that failed as recorded', async () => {
  await rig.run()
  void rig.service.pause()
  await rig.pass(100)
  rig.headset.failing.add('player.start')
  void rig.service.resume()
  // This minute lies between the failed resume and the next one. None of it may show up in
  // `recordTime`.
  await rig.pass(60_000)
  rig.headset.failing.clear()
  void rig.service.resume()
  await rig.pass(100)
  expect(rig.headset.named('recorder.resume').at(-1)).toMatchObject([{ recordTime: 0 }])
})

it.each([
  [
    'obeys a resume only after it was given up',
    async () => {
      const pause = rig.service.pause()
      await rig.pass(100)
      await pause
      rig.headset.hanging.add('recorder.resume')
      void rig.service.resume()
      // By now the resume has been given up, and the headset reports only afterwards that it
      // records.
      await rig.pass(6000)
      const { activeSessionId: sessionId = '' } = rig.headset.snapshot
      rig.headset.snapshot.recorderState = 'recording'
      rig.headset.emit('recorderStateChanged', { sessionId, state: 'recording' })
    },
  ],
  [
    'refuses to pause while the connections are gone',
    async () => {
      // The lost connection leads to a pause, and the headset refuses just that command until
      // `failing` is cleared.
      rig.headset.failing.add('recorder.pause')
      rig.cloud.handshakes = Array(6).fill('refuse')
      rig.cloud.latest('remote').cut()
      await rig.pass(8000)
      rig.headset.failing.clear()
    },
  ],
])('does not listen while it is paused, when the headset %s', async (_, upset) => {
  await rig.run()
  await upset()
  expect(status()).toBe('paused')
  await rig.pass(5000)
  // In both cases the service has to notice that the microphones are open during a pause, and
  // close them again.
  expect(rig.headset.isRecording).toBe(false)
})

it.each([
  ['paused', 'recorder.pause', () => rig.cloud.latest('remote').cut()],
  ['idle', 'recorder.stop', () => rig.service.stop()],
])(
  'closes the microphones of a session that is %s, however long the headset refuses',
  async (rest, call, end) => {
    await rig.run()
    rig.headset.failing.add(call)
    rig.cloud.handshakes = Array(6).fill('refuse')
    void end()
    await rig.pass(20 * 60_000)
    expect(status()).toBe(rest)
    expect(rig.headset.isRecording).toBe(true)
    // Fewer than 30 calls in 20 minutes: the service keeps trying, but with growing or long gaps
    // instead of flooding the headset.
    expect(rig.headset.named(call).length).toBeLessThan(30)
    rig.headset.failing.clear()
    // Once the headset obeys, the next attempt must come within about a minute.
    await rig.pass(61_000)
    expect(rig.headset.isRecording).toBe(false)
  },
)

it('stops at once while a silent service is waited for, and ends the record that it can', async () => {
  // One route connects and the other never gets an answer, so the stop finds a start that is half
  // done.
  rig.cloud.handshakes = ['', 'silent']
  const start = rig.run()
  await rig.pass(100)
  void rig.service.stop()
  await rig.pass(500)
  expect(await start).toMatchObject({ ok: false, snapshot: { status: 'idle' } })

  rig.cloud.handshakes = Array(2).fill('refuse')
  void rig.service.start(startOptions())
  await rig.pass(100)
  void rig.service.stop()
  await rig.pass(500)
  expect(rig.headset.isRecording).toBe(false)

  await rig.run()
  const pause = rig.service.pause()
  await rig.pass(100)
  await pause
  // Stopping a paused session connects again to close its records; this time only one of the two
  // routes succeeds.
  rig.cloud.handshakes = ['', 'silent']
  void rig.service.stop()
  await rig.pass(10_000)
  expect(rig.ended()).toMatchObject([{ historySaveStatus: 'partial' }])
  const ends = [...rig.cloud.records.values()].map(({ isClosed }) => isClosed)
  // Three records in all: the one from the half-finished start and two from the last session, of
  // which the silent route leaves one open. The refused start in between created none.
  expect(ends).toEqual([true, true, false])
})

it.each([
  ['pauses', () => rig.service.pause()],
  [
    'pauses earbuds that are slow',
    () => {
      rig.headset.slow.add('recorder.pause')
      void rig.service.pause()
    },
  ],
  ['switches languages', () => rig.service.updateLanguage(toFrench)],
  ['connects again', () => rig.cloud.latest('local').cut()],
  [
    'has lost a connection behind a command that takes long',
    () => {
      rig.headset.slow.add('sides')
      void rig.service.updateListening({ self: 'bilingual', peer: 'original' })
      rig.cloud.latest('local').cut()
    },
  ],
])('stops soon, with complete records and no word of a failure, while it %s', async (_, begin) => {
  await rig.run()
  // An end that is waiting for confirmation would take up to 8 seconds, yet the stop below has to
  // finish in 1.5.
  rig.cloud.confirmsPauses = false
  void begin()
  await rig.pass(100)
  // Arrives in the middle of the other operation, which must neither delay it nor report its own
  // interruption as an error.
  void rig.service.stop()
  await rig.pass(1500)
  expect(rig.errors()).toEqual([])
  expect(rig.ended()).toMatchObject([{ reason: 'user', historySaveStatus: 'complete' }])
})

it.each(['getSnapshot', 'recorder.start'])(
  'connects to nobody when it is stopped while a start waits for the headset (%s)',
  async step => {
    rig.headset.slow.add(step)
    void rig.service.start(startOptions())
    await rig.pass(100)
    void rig.service.stop()
    await rig.pass(2000)
    // The slow call may still complete after the stop, but must not lead to a connection or to
    // open microphones.
    expect([status(), rig.cloud.sockets, rig.headset.isRecording]).toEqual(['idle', [], false])
  },
)

it.each([
  ['pauses', 'recorder.pause', () => void rig.service.pause()],
  ['connects again', 'player.stop', () => rig.cloud.latest('local').cut()],
])('keeps a session whose headset is lost while it %s', async (_, step, begin) => {
  await rig.run()
  rig.headset.slow.add(step)
  // Slow and failing together: the command is still under way when the headset disappears, and
  // fails afterwards. The loss has to be given as the cause, not the failed command.
  rig.headset.failing.add(step)
  begin()
  await rig.pass(100)
  rig.headset.snapshot.connectionState = 'disconnected'
  rig.headset.emit('deviceDisconnected', { deviceId: 'headset-1' })
  await rig.pass(10_000)
  expect(rig.service.getSnapshot()).toMatchObject({
    status: 'paused',
    pauseCause: 'deviceDisconnected',
  })
})

it('pauses where something else has just taken the microphones away', async () => {
  await rig.run()
  rig.headset.failing.add('recorder.pause')
  // The command fails, but the microphones are not recording any more, so the pause has reached
  // its aim and counts as successful.
  rig.headset.snapshot.recorderState = 'interrupted'
  const pause = rig.service.pause()
  await rig.pass(500)
  expect(await pause).toMatchObject({ ok: true, snapshot: { status: 'paused' } })
})

it('completes both records of a pause though the service refuses a connection at first', async () => {
  await rig.run()
  const pause = rig.service.pause()
  await rig.pass(500)
  await pause
  // Only the first connection of the stop is refused; a second try within the 2 seconds has to
  // close both records.
  rig.cloud.handshakes = ['refuse']
  const stop = rig.service.stop()
  await rig.pass(2000)
  await stop
  expect(rig.ended()).toMatchObject([{ historySaveStatus: 'complete' }])
  expect([...rig.cloud.records.values()].map(({ isClosed }) => isClosed)).toEqual([true, true])
})

it('pauses for a lost earbud, and goes on with both', async () => {
  await rig.run()
  speak('nearEnd', 1)
  const { deviceInfo } = rig.headset.snapshot
  // Both `unknow` and `unknown` occur in these tests as the state of a lost earbud, and the
  // service has to understand either.
  deviceInfo!.leftState = 'unknow'
  rig.headset.emit('deviceInfoChanged', { leftState: 'unknow' })
  speak('nearEnd', 5, 8)
  await rig.pass(100)
  expect(rig.service.getSnapshot()).toMatchObject({
    status: 'paused',
    pauseCause: 'singleEarDisconnected',
    disconnectedSide: 'left',
    canResume: false,
  })
  // As long as one earbud is missing, a resume is refused with a message that names the side.
  expect(await rig.service.resume()).toMatchObject({
    error: { message: 'Left earbud is disconnected' },
  })

  deviceInfo!.leftState = 'wear'
  rig.headset.emit('deviceInfoChanged', { leftState: 'wear' })
  expect(rig.service.getSnapshot().canResume).toBe(true)
  const resume = rig.service.resume()
  await rig.pass(100)
  expect(await resume).toMatchObject({ ok: true })
  // Still two records: the resumed session continues them and opens no new ones.
  expect(rig.cloud.records.size).toBe(2)
})

it('can be resumed though the headset, found again, does not tell how it is', async () => {
  await rig.run()
  rig.headset.emit('deviceDisconnected', { deviceId: 'headset-1' })
  await rig.pass(100)
  expect(rig.service.getSnapshot().canResume).toBe(false)
  // The headset is back, but the question about its state is never answered.
  rig.headset.hanging.add('getSnapshot')
  rig.headset.emit('deviceConnected', { deviceId: 'headset-1', name: 'Headset' })
  await rig.pass(6000)
  const resume = rig.service.resume()
  await rig.pass(20_000)
  // The attempt fails within its limit, and `canResume` stays true so that the user can try again.
  expect(await resume).toMatchObject({ ok: false, snapshot: { status: 'paused', canResume: true } })
  rig.headset.hanging.clear()
  void rig.service.resume()
  await rig.pass(100)
  expect(status()).toBe('running')
})

it('does not run on with one earbud that was lost while it resumed', async () => {
  await rig.run()
  const pause = rig.service.pause()
  await rig.pass(100)
  await pause
  // Replaces the player's start so that the earbud is lost in the middle of the resume, at a point
  // that a timed event would hardly hit.
  rig.headset.manager.player.start = () =>
    rig.headset.emit('deviceInfoChanged', { rightState: 'unknown' })
  void rig.service.resume()
  await rig.pass(200)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'singleEarDisconnected'])
})

it('says which earbud was lost while it connected again', async () => {
  await rig.run()
  rig.cloud.latest('local').cut()
  await rig.pass(100)
  // 100 ms after the cut, the session is still busy connecting again.
  rig.headset.emit('deviceInfoChanged', { leftState: 'unknown' })
  await rig.pass(1000)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'singleEarDisconnected'])
})

it('does not run on with microphones that were taken away while it started', async () => {
  rig.headset.manager.player.start = ({ audioType }) => {
    // The player is started for both sides; reacting to one of them makes the interruption happen
    // once per start.
    if (audioType !== 'nearEnd') return
    const { activeSessionId: sessionId = '' } = rig.headset.snapshot
    rig.headset.snapshot.recorderState = 'interrupted'
    rig.headset.emit('recorderStateChanged', { sessionId, state: 'interrupted' })
  }
  await rig.run()
  await rig.pass(200)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'networkError'])
  expect(rig.errors()).toMatchObject([{ code: 'recorderInterrupted' }])
})

it('tells of a lost headset once, though it takes the microphones along', async () => {
  await rig.run()
  const { activeSessionId: sessionId = '' } = rig.headset.snapshot
  Object.assign(rig.headset.snapshot, { recorderState: 'interrupted', connectionState: 'idle' })
  // The interruption is reported before the disconnection that causes it. Only the latter may
  // reach the user, and no error with it.
  rig.headset.emit('recorderStateChanged', { sessionId, state: 'interrupted' })
  rig.headset.emit('connectionStateChanged', 'disconnected')
  await rig.pass(200)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'deviceDisconnected'])
  expect(rig.errors()).toEqual([])
})

it('connects again when a route is lost just before the session runs', async () => {
  const start = rig.headset.manager.player.start
  rig.headset.manager.player.start = options => {
    // The original is put back first, so that only this one start cuts the connection and the
    // reconnection runs undisturbed.
    rig.headset.manager.player.start = start
    rig.cloud.latest('local').cut()
    return start(options)
  }
  await rig.run()
  expect(status()).toBe('reconnecting')
  await rig.pass(2000)
  expect(status()).toBe('running')
  speak('nearEnd', 1)
  expect(rig.cloud.latest('local').payloads.at(-1)![0]).toBe(1)
})

it('does not run on with an earbud that was lost while it waited for the meeting', async () => {
  rig.headset.workState = 0
  await rig.run()
  // Lost before any connection exists; the loss has to be remembered until the meeting begins.
  rig.headset.emit('deviceInfoChanged', { leftState: 'unknown' })
  rig.headset.emit('workStateChanged', { state: 4 })
  await rig.pass(200)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'singleEarDisconnected'])
})

it('speaks translations at once when a choice of listening has cut the greeting short', async () => {
  await rig.run({ greeting: { enabled: true, text: 'Hello' } })
  // Raw sound for the greeting: 1280 bytes of 16-bit mono at 16 kHz are 640 samples, or 40 ms.
  rig.cloud.sockets.at(-1)!.reply({ t: 'tts', l: true }, new Uint8Array(1280))
  await rig.pass(100)
  expect(rig.headset.named('player.feed')).toMatchObject([[{ audioType: 'farEnd' }]])
  void rig.service.updateListening({ self: 'bilingual', peer: 'original' })
  await rig.pass(100)
  // The translation has to be played without waiting for the rest of the interrupted greeting.
  rig.cloud.latest('remote').reply({ t: 'tts', l: true }, new Uint8Array(80))
  await rig.pass(100)
  expect(rig.headset.named('player.feed').at(-1)).toMatchObject([{ audioType: 'nearEnd' }])
  // Leaves time for any leftover timer of the greeting to fire; none may raise an error.
  await rig.pass(15_000)
  expect(rig.errors()).toEqual([])
})

const english = { voiceName: 'john', speed: 50 }
/**
 * Declared after the test that uses it above, which works because that test reads it inside a
 * function that runs later.
 */
const toFrench = {
  sourceLang: 'fr-FR',
  targetLang: 'cmn-Hans-CN',
  voice: { sourceLanguage: english, targetLanguage: english },
}

it('switches languages in place, and keeps the old pair when the service refuses', async () => {
  await rig.run()
  // Reads the source language from the first frame of the newest remote connection, thus what the
  // service was really told.
  const languages = () => rig.cloud.latest('remote').headers[0]!.c.param.source
  let update = rig.service.updateLanguage(toFrench)
  await rig.pass(200)
  expect(await update).toMatchObject({ ok: true, snapshot: { status: 'running' } })
  expect(languages()).toEqual(['fr-FR'])
  expect(rig.cloud.records.size).toBe(2)

  // One refusal for each route, so the change fails as a whole and the session is paused.
  rig.cloud.handshakes = ['020002', '020002']
  update = rig.service.updateLanguage({ ...toFrench, sourceLang: 'xx' })
  await rig.pass(200)
  expect(await update).toMatchObject({ ok: false, snapshot: { status: 'paused', canResume: true } })
  expect(rig.headset.isRecording).toBe(false)
  void rig.service.resume()
  await rig.pass(200)
  // The refused `xx` is forgotten, and the resume goes back to the last pair that worked.
  expect(languages()).toEqual(['fr-FR'])

  rig.cloud.handshakes = ['020002']
  update = rig.service.updateLanguage({ ...toFrench, sourceLang: 'xx' })
  // The earbud is lost while the change is being refused. The pause must take account of it and
  // not offer to resume.
  rig.headset.emit('deviceInfoChanged', { leftState: 'unknown' })
  await rig.pass(200)
  expect(await update).toMatchObject({ snapshot: { status: 'paused', canResume: false } })
})

it('ends when the login has expired, and pauses for good at the limit of its duration', async () => {
  await rig.run()
  rig.cloud.latest('remote').reply({ t: 'iat', c: '070007', d: 'Expired' })
  // No time has passed since the reply, so the service reacts to an expired login at once, without
  // trying to connect again.
  expect(status()).toBe('stopping')
  await rig.pass(500)
  expect(rig.errors()).toEqual([
    { code: '070007', message: 'Expired', recoverable: false, side: 'remote' },
  ])
  expect(rig.ended()).toMatchObject([{ reason: 'fatalError', historySaveStatus: 'partial' }])

  await rig.run({ durationLimitMs: 3000 })
  await rig.pass(4000)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'sessionDurationLimit'])
  expect(rig.headset.named('recorder.pause').at(-1)).toMatchObject([{ pauseReason: 1 }])
  // Unlike other pauses, this one cannot be resumed, because the permitted duration is used up.
  expect(await rig.service.resume()).toMatchObject({ error: { code: 'sessionDurationLimit' } })
})

it('stays at the limit of its duration when the headset is lost and found', async () => {
  await rig.run({ durationLimitMs: 3000 })
  await rig.pass(4000)
  rig.headset.emit('deviceDisconnected', { deviceId: 'headset-1' })
  // Finding the headset again normally allows a resume; here the limit has to outweigh it.
  rig.headset.emit('deviceConnected', { deviceId: 'headset-1', name: 'Headset' })
  await rig.pass(100)
  expect(rig.service.getSnapshot()).toMatchObject({ status: 'paused', canResume: false })
  expect(await rig.service.resume()).toMatchObject({ error: { code: 'sessionDurationLimit' } })
})

it('meets a lost earbud and the limit of its duration also behind a command that takes long', async () => {
  const listen = () => {
    // A command that never returns keeps later work waiting, so the limit and the lost earbud are
    // met only after it.
    rig.headset.hanging.add('sides')
    return rig.service.updateListening({ self: 'bilingual', peer: 'translated' })
  }
  await rig.run({ durationLimitMs: 3000 })
  void listen()
  // The limit of 3 seconds passes during this time, before the connection is cut.
  await rig.pass(3500)
  rig.cloud.latest('remote').cut()
  await rig.pass(4000)
  rig.headset.hanging.clear()
  await rig.pass(12_000)
  // The limit has to win over the lost connection, although the latter was the last thing to
  // happen.
  expect(rig.statuses().at(-1)).toEqual(['paused', 'sessionDurationLimit'])
  void rig.service.stop()
  await rig.pass(500)

  await rig.run()
  void listen()
  await rig.pass(100)
  rig.headset.emit('deviceInfoChanged', { leftState: 'unknow' })
  rig.cloud.latest('remote').cut()
  rig.headset.hanging.clear()
  await rig.pass(12_000)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'singleEarDisconnected'])
  expect(rig.headset.isRecording).toBe(false)
})

it('pauses when nobody speaks for five minutes', async () => {
  await rig.run()
  // One second more than the five minutes, so that the pause itself can complete.
  await rig.pass(5 * 60_000 + 1000)
  expect(rig.statuses().at(-1)).toEqual(['paused', 'noContent'])
})

it.each(['getSnapshot', 'getWorkState', 'recorder.start', 'sides', 'player.start'])(
  'gives up a start in which %s hangs, and starts the next time',
  async call => {
    rig.headset.hanging.add(call)
    const start = rig.service.start(startOptions())
    await rig.pass(30_000)
    // Whichever call hangs, the start has to give up by itself within 30 seconds and leave the
    // service free for the next.
    expect(await start).toMatchObject({ ok: false, snapshot: { status: 'idle' } })
    rig.headset.hanging.clear()
    expect(await rig.run()).toMatchObject({ ok: true })
  },
)

it.each(['player.stop', 'recorder.pause', 'recorder.stop'])(
  'ends a pause and a stop in which %s hangs within their limits',
  async call => {
    await rig.run()
    rig.headset.hanging.add(call)
    void rig.service.pause()
    await rig.pass(30_000)
    void rig.service.stop()
    // The stop has its own limit of about 10 seconds, even if the headset never answers the pause
    // before it.
    await rig.pass(10_100)
    expect(status()).toBe('idle')
    expect(rig.ended()).toHaveLength(1)
    rig.headset.hanging.clear()
    // Time for the commands that were held up to settle before the next start uses the headset.
    await rig.pass(10_000)
    expect(await rig.run()).toMatchObject({ ok: true })
  },
)

it('keeps one session of two starts, and none of a start that is stopped', async () => {
  const starts = [rig.service.start(startOptions()), rig.service.start(startOptions())]
  await rig.pass(200)
  // The second start is turned away and does not disturb the first.
  expect(await Promise.all(starts)).toMatchObject([
    { ok: true },
    { error: { code: 'invalidState' } },
  ])
  void rig.service.stop('logout')
  void rig.service.stop('user')
  await rig.pass(500)
  // Two stops give one end, and the reason of the first one stands.
  expect(rig.ended()).toMatchObject([{ reason: 'logout' }])

  await rig.run()
  void rig.service.stop()
  // A start between two stops must leave nothing behind: the last stop applies to it as well.
  void rig.service.start(startOptions())
  void rig.service.stop()
  await rig.pass(500)
  expect(status()).toBe('idle')

  const start = rig.service.start(startOptions())
  // After 5 ms the start is still under way, so the stop has to interrupt it: the start fails,
  // while the stop itself succeeds.
  await rig.pass(5)
  const stop = rig.service.stop()
  await rig.pass(500)
  expect(await start).toMatchObject({ ok: false })
  expect(await stop).toMatchObject({ ok: true, snapshot: { status: 'idle' } })
  expect(rig.headset.isRecording).toBe(false)
})
