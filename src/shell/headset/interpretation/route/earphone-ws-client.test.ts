/*
 * Checks the route client against a fake socket and a fake clock, without any network. What the
 * client sends is decoded into a list, and answers are encoded as frames and handed to the
 * listener that the client gave to the socket. The socket, its listener and the list are shared
 * variables that connect replaces, so a test has to connect before it replies. The cases cover the
 * handshake, failing results, the end of a route, congestion, filled silence and malformed frames.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { SocketEvents } from '../../../socket'
import { EarphoneWsClient } from './earphone-ws-client'
import { decodeBinaryFrame, encodeBinaryFrame, MAX_JSON_BYTES } from './frame'
import type { AiSimulRouteConfig } from './protocol'

const protocol = {
  endpoint: 'wss://localhost',
  appid: '',
  bizid: '',
  modelid: '',
  pver: '',
  accesskey: '',
  deviceId: 'case',
}
const route = (recordId?: string): AiSimulRouteConfig => ({
  side: 'local',
  sourceLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  assistant: false,
  voiceName: 'a',
  speed: 50,
  domainCode: 'com',
  roleReplicationEnabled: false,
  twinRecordId: 'twin',
  recordTitle: 'title',
  login: { uid: 'u', session: 's' },
  recordId,
})
/**
 * One full packet: by the queue figures expected below it lasts 160 ms and holds 8 frames, thus 20
 * ms each. The fill value makes a packet recognizable by its first byte.
 */
const packet = (fill = 1) => new Uint8Array(320).fill(fill)

let socket: { isOpen: boolean; unsent: number }
let events: SocketEvents
let sent: ReturnType<typeof decodeBinaryFrame>[]
const heard = {
  onTranscript: vi.fn(),
  onTts: vi.fn(),
  onFatalError: vi.fn(),
  onUnexpectedClose: vi.fn(),
  onCongestion: vi.fn(),
  onDiagnostic: vi.fn(),
}

// The clock is faked before a client exists, so that its timers are under control. Vitest runs the
// returned function after each test.
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  return () => void vi.useRealTimers()
})

/**
 * Relies on the client opening its socket synchronously within connect(), since the listener is
 * used right after it. The promise is turned into a text, so a refusal can be compared like a
 * success and never goes unhandled.
 */
function connect(recordId?: string) {
  socket = { isOpen: false, unsent: 0 }
  sent = []
  const client = new EarphoneWsClient({
    protocol,
    route: route(recordId),
    openSocket(_, listener) {
      events = listener
      return Object.assign(socket, {
        send: (message: Uint8Array<ArrayBuffer>) => void sent.push(decodeBinaryFrame(message)),
        letGo() {
          socket.isOpen = false
        },
      }) as never
    },
    ...heard,
  })
  const connected = client.connect().then(
    () => 'connected',
    (error: Error) => error.message,
  )
  socket.isOpen = true
  events.onOpen()
  return { client, connected }
}

/**
 * Answers with the cid of the first frame sent, as the service would. The given header comes last,
 * so a case can replace the cid or the code, also with undefined.
 */
const reply = (header: object, payload?: Uint8Array) =>
  events.onMessage(encodeBinaryFrame({ cid: sent[0]!.meta.cid, c: '000000', ...header }, payload))

function ready() {
  const { client } = connect()
  reply({ t: 'ctr', s: 'session', recordid: 'A' })
  return client
}

// A reply with a foreign cid is ignored, so that row ends only by the time-out, for which the test
// advances 10 seconds.
it.each([
  [{ t: 'ctr', s: 'session', recordid: 'A' }, undefined, 'connected'],
  [{ t: 'ctr', recordid: 'A' }, undefined, 'did not return a valid record ID'],
  [{ t: 'ctr', s: 'session', recordid: 'A', c: undefined }, undefined, 'valid record ID'],
  [{ t: 'ctr', s: 'session', recordid: 'B' }, 'A', 'mismatched record ID'],
  [{ t: 'ctr', c: '070007', d: 'Expired' }, undefined, 'Expired'],
  [{ t: 'ctr', c: '000014' }, undefined, 'AI simul service error: 000014'],
  [{ t: 'ctr', s: 'session', recordid: 'A', cid: 'other' }, undefined, 'timed out'],
])(
  'takes the handshake %j for a route with the record %s as: %s',
  async (header, record, outcome) => {
    const { connected } = connect(record)
    reply(header)
    await vi.advanceTimersByTimeAsync(10_000)
    expect(await connected).toContain(outcome)
  },
)

it('drops sensitive results, and two failures of speech in a row', () => {
  ready()
  const speech = (code: string) => reply({ t: 'tts', c: code }, new Uint8Array(40))
  // The same code that refuses a handshake above is merely dropped when it comes with a result.
  reply({ t: 'iat', c: '000014' })
  // Two failures, a success that resets the count, then two more: one piece of speech is heard and
  // nothing is fatal. The next failure is the third in a row and ends the route.
  for (const code of ['040102', '040102', '000000', '040102', '040102']) speech(code)
  expect(heard.onTts).toHaveBeenCalledTimes(1)
  expect(heard.onFatalError).not.toHaveBeenCalled()
  speech('040102')
  expect(heard.onFatalError).toHaveBeenCalledWith(expect.objectContaining({ code: '040102' }))
})

// An end counts as confirmed only with the last flag, a code, the own cid and no other record.
// Without that, finish resolves to false once its time is up.
it.each([
  [{ t: 'ctr', l: true }, true],
  [{ t: 'ctr', l: true, recordid: 'B' }, false],
  [{ t: 'ctr', l: true, c: undefined }, false],
  [{ t: 'iat', l: true, c: '070403' }, true],
  [{ t: 'iat', c: '070403' }, false],
  [{ t: 'ctr', l: true, cid: 'other' }, false],
])('ends with %j as confirmed: %s', async (header, confirmed) => {
  const finish = ready().finish(true)
  reply(header)
  await vi.advanceTimersByTimeAsync(8000)
  expect(await finish).toBe(confirmed)
  expect(sent.at(-1)!.meta).toMatchObject({ type: 'close', c: { param: { lastsession: true } } })
})

it('keeps two seconds of sound for a slow network, and sends them before the end', async () => {
  const client = ready()
  // So much unsent data makes the client hold packets back instead of sending them.
  socket.unsent = 256 * 1024
  for (let place = 0; place < 12; place++) client.sendAudio(packet(place))
  // Thirteen packets would last 2080 ms, more than two seconds, so the oldest goes with its 8
  // frames and 12 × 160 = 1920 ms remain.
  expect(client.sendAudio(packet(12))).toEqual({ sent: false, droppedFrames: 8, queueMs: 1920 })
  await vi.advanceTimersByTimeAsync(6000)
  expect(heard.onCongestion).toHaveBeenCalledTimes(1)
  void client.finish(false)
  // The first frame sent is the handshake. Packet 0 was dropped, so 1 to 12 follow, and then two
  // frames without a payload.
  expect(sent.slice(1).map(({ payload }) => payload[0])).toEqual([
    ...Array.from({ length: 12 }, (_, place) => place + 1),
    undefined,
    undefined,
  ])
})

it('fills silence, and only then', async () => {
  // The real function is taken before the spy replaces it; otherwise the mock would call itself.
  const now = performance.now.bind(performance)
  // Readings gain 0.5 ms and 0 ms in turn, so 160 ms between two of them can look like 159.5.
  let reads = 1
  // Timers come a fraction early by the clock.
  vi.spyOn(performance, 'now').mockImplementation(() => now() + (reads++ % 2) / 2)
  onTestFinished(() => void vi.restoreAllMocks())
  const client = ready()
  await vi.advanceTimersByTimeAsync(640)
  // 640 ms of silence make four packets of 160 ms.
  expect(sent.slice(1).map(({ payload }) => payload[0])).toEqual([0x4b, 0x4b, 0x4b, 0x4b])
  // One byte short of a packet, 319 instead of 320, is not accepted.
  expect(client.sendAudio(packet().subarray(1))).toMatchObject({ sent: false })
  client.close()
  await vi.advanceTimersByTimeAsync(640)
  // The handshake and four fillers: after close() nothing more is sent.
  expect(sent).toHaveLength(5)
})

it('refuses frames that are cut short or too long', () => {
  const frame = encodeBinaryFrame({ a: 1 }, packet())
  expect(decodeBinaryFrame(frame)).toMatchObject({ meta: { a: 1 }, payload: packet() })
  expect(() => decodeBinaryFrame(frame.slice(0, 3))).toThrow('shorter than its header')
  expect(() => decodeBinaryFrame(frame.slice(0, 6))).toThrow('incomplete')
  // The text alone fills the limit, and the JSON around it exceeds it.
  expect(() => encodeBinaryFrame({ a: 'x'.repeat(MAX_JSON_BYTES) })).toThrow('too large')
})
