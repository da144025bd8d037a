import { beforeEach, expect, it, vi } from 'vitest'
import { decodeFrame, encodeFrame } from '@/common/speech-cloud-frame'
import { LostConnection, type SocketEvents } from '../socket'
import { RealtimeWsClient } from './realtime-ws-client'

/** Connections whose service answers when the test says so. */
const sockets: { events: SocketEvents; sent: Uint8Array<ArrayBuffer>[]; isOpen: boolean }[] = []
let confirmsClose: boolean
/** How many of the last frames the network has not taken yet. */
let underway: number
vi.mock('../socket', async original => ({
  ...(await original<object>()),
  openSocket(_url: string, events: SocketEvents) {
    const sent: Uint8Array<ArrayBuffer>[] = []
    const socket = { events, sent, isOpen: true }
    sockets.push(socket)
    return {
      get isOpen() {
        return socket.isOpen
      },
      get unsent() {
        return underway && sent.slice(-underway).reduce((sum, { length }) => sum + length, 0)
      },
      send: (frame: Uint8Array<ArrayBuffer>) => socket.isOpen && sent.push(frame),
      letGo() {},
      close: async () => confirmsClose,
    }
  },
}))
vi.mock('electron', () => ({ app: { isPackaged: true }, net: {} }))

const auth = { appid: '', bizid: '', accesskey: '', version: '', modelid: '', uid: '', session: '' }
const events = { onParagraphsUpdate: vi.fn(), onRecordSaved: vi.fn(), onError: vi.fn() }
let client: RealtimeWsClient

const lose = (code = 1006) => sockets.at(-1)!.events.onLost(new LostConnection('lost', code))
const answer = (place: number, header: object) =>
  sockets[place]!.events.onMessage(encodeFrame(header))
const framesOf = (place: number) =>
  sockets[place]!.sent.map(frame => {
    const { header, payload } = decodeFrame(frame)
    const { recordid } = (header.c as { param: { recordid: string } }).param
    return [header.type, payload[0], recordid]
  })

beforeEach(async () => {
  sockets.length = 0
  confirmsClose = true
  underway = 0
  vi.resetAllMocks()
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  vi.useFakeTimers()
  client = new RealtimeWsClient()
  client.initialize({
    wsUrl: '',
    getSourceLang: () => 'en-US',
    getTargetLang: () => 'cmn-Hans-CN',
    getAuth: () => ({ ...auth, traceid: '' }),
    ...events,
  })
  await client.start()
  sockets[0]!.events.onOpen()
  client.sendAudio(Uint8Array.of(1))
  return () => vi.useRealTimers()
})

it('goes on when the service has the last words, in the same record and a new paragraph', async () => {
  answer(0, { t: 'iat', r: 'Good mor', pgs: 'false' })
  client.pause()
  void client.resume()
  client.sendAudio(Uint8Array.of(2))
  await vi.advanceTimersByTimeAsync(900)
  answer(0, { t: 'iat', r: 'Good morning.', pgs: 'true', recordid: 'one' })
  await vi.advanceTimersByTimeAsync(900)
  expect(sockets).toHaveLength(1)

  await vi.advanceTimersByTimeAsync(200)
  sockets[1]!.events.onOpen()
  expect(framesOf(1)).toEqual([['data', 2, 'one']])
  answer(1, { t: 'iat', r: 'Next', pgs: 'false' })
  const { source } = events.onParagraphsUpdate.mock.lastCall![0]
  expect(source).toMatchObject([{ finalText: 'Good morning.' }, { pendingText: 'Next' }])
})

it.each([
  ['breaks while it serves', lose],
  [
    'breaks while it ends',
    () => {
      client.pause()
      lose()
    },
  ],
  ['ends before the last words have come', () => client.pause()],
])('keeps the words that were being said when a connection %s', async (_, end) => {
  answer(0, { t: 'iat', r: 'Good mor', pgs: 'false' })
  answer(0, { t: 'its', r: '早上', pgs: 'false' })
  end()
  if (client.getStatus() === 'paused') void client.resume()
  await vi.advanceTimersByTimeAsync(2000)
  sockets[1]!.events.onOpen()
  answer(1, { t: 'iat', r: 'We have', pgs: 'false' })
  const { source, target } = events.onParagraphsUpdate.mock.lastCall![0]
  expect(source).toMatchObject([{ finalText: 'Good mor' }, { pendingText: 'We have' }])
  expect(target).toMatchObject([{ finalText: '早上' }])
})

it.each([
  ['says nothing more', undefined, true],
  ['answers that the session is over', { l: true, c: '070403' }, true],
  ['refuses the end', { l: true, c: '070007' }, false],
])('knows whether the record is saved when the service %s', async (_, end, isSaved) => {
  answer(0, { t: 'ctr', recordid: 'one' })
  const stopped = client.stop()
  await vi.advanceTimersByTimeAsync(500)
  if (end) answer(0, { t: 'ctr', ...end })
  await vi.advanceTimersByTimeAsync(2000)
  await stopped
  expect(events.onRecordSaved.mock.calls).toEqual(isSaved ? [['one']] : [])
  expect(events.onError).toHaveBeenCalledTimes(isSaved ? 0 : 1)
})

it('completes the record over a line that hangs at first, and by a service that fails then', async () => {
  answer(0, { t: 'iat', recordid: 'one' })
  lose()
  const stopped = client.stop()
  await vi.advanceTimersByTimeAsync(10_000)
  lose()
  await vi.advanceTimersByTimeAsync(1000)
  sockets[2]!.events.onOpen()
  await vi.advanceTimersByTimeAsync(500)
  lose(1011)
  await vi.advanceTimersByTimeAsync(100)
  sockets[3]!.events.onOpen()
  await vi.advanceTimersByTimeAsync(2000)
  await stopped
  expect(framesOf(3)).toEqual([['close', undefined, 'one']])
  expect(events.onRecordSaved).toHaveBeenCalledOnce()
})

it.each([
  ['before', 0],
  ['during', 100],
])(
  'completes the record over another line when the service closes one %s its end',
  async (_, time) => {
    answer(0, { t: 'iat', recordid: 'one' })
    setTimeout(() => (sockets[0]!.isOpen = false), time)
    await vi.advanceTimersByTimeAsync(50)
    client.sendAudio(Uint8Array.of(2))
    const stopped = client.stop()
    await vi.advanceTimersByTimeAsync(100)
    sockets[1]!.events.onOpen()
    await vi.advanceTimersByTimeAsync(2000)
    await stopped
    expect(framesOf(1).map(([type, sound]) => [type, sound])).toEqual([
      ['data', 2],
      ['data', undefined],
      ['close', undefined],
    ])
    expect(events.onRecordSaved).toHaveBeenCalledOnce()
  },
)

it('ends a recording though the service never falls silent', async () => {
  const stopped = client.stop()
  for (let replies = 0; replies < 15; replies++) {
    await vi.advanceTimersByTimeAsync(900)
    answer(0, { t: 'ctr', recordid: 'one' })
  }
  await stopped
  expect(events.onRecordSaved).toHaveBeenCalledOnce()
})

it('says again what the service may not have heard, but for a long silence', async () => {
  answer(0, { t: 'ctr', recordid: 'one' })
  for (const part of [2, 3, 4]) client.sendAudio(new Uint8Array(2_000_000).fill(part))
  confirmsClose = false
  const stopped = client.stop()
  await vi.advanceTimersByTimeAsync(2000)
  confirmsClose = true
  sockets[1]!.events.onOpen()
  // The first end has arrived after all.
  answer(1, { t: 'ctr', c: '408011' })
  await vi.advanceTimersByTimeAsync(500)
  answer(1, { t: 'ctr', l: true, c: '070403' })
  await vi.advanceTimersByTimeAsync(2000)
  await stopped
  expect(events.onError).not.toHaveBeenCalled()
  expect(framesOf(1).map(([, sound]) => sound)).toEqual([3, 4, undefined, undefined])
  expect(events.onRecordSaved).toHaveBeenCalledOnce()
})

it.each([
  ['has words for what it got', 2, { t: 'iat', r: 'One' }, 1006, [2, 3]],
  ['has no words yet', 0, { t: 'ctr' }, 1006, [1, 2, 3]],
  ['has heard silence, and ends in order', 0, { t: 'ctr' }, 1000, [3]],
])(
  'says again what may not have reached a service that %s',
  async (_, frames, reply, code, repeated) => {
    underway = frames
    for (const part of [2, 3]) client.sendAudio(new Uint8Array(330_000).fill(part))
    await vi.advanceTimersByTimeAsync(4000)
    answer(0, reply)
    lose(code)
    await vi.advanceTimersByTimeAsync(1000)
    sockets[1]!.events.onOpen()
    expect(framesOf(1).map(([, sound]) => sound)).toEqual(repeated)
  },
)

it('says everything again after a service that ends a new connection at once', async () => {
  client.sendAudio(new Uint8Array(330_000).fill(2))
  lose(1005)
  await vi.advanceTimersByTimeAsync(1000)
  sockets[1]!.events.onOpen()
  expect(framesOf(1).map(([, sound]) => sound)).toEqual([1, 2])
})

it('tells of a refusal after which nothing is stored', async () => {
  const stopped = client.stop()
  answer(0, { t: 'iat', c: '070007' })
  answer(0, { t: 'ctr' })
  await vi.advanceTimersByTimeAsync(2000)
  await stopped
  expect(events.onError.mock.calls).toMatchObject([[{ cause: 'loginRefused' }]])
})

it.each([
  ['nobody confirms the end', {}, { code: 'NETWORK_ERROR' }],
  ['the login has run out by then', { c: '070007' }, { cause: 'loginRefused' }],
])('says so where %s', async (_, reply, failure) => {
  answer(0, { t: 'ctr', recordid: 'one' })
  confirmsClose = false
  const stopped = client.stop()
  await vi.advanceTimersByTimeAsync(2000)
  sockets[1]!.events.onOpen()
  answer(1, { t: 'ctr', ...reply })
  await vi.advanceTimersByTimeAsync(2000)
  await stopped
  expect(events.onRecordSaved).not.toHaveBeenCalled()
  expect(events.onError.mock.calls).toMatchObject([[failure]])
})

it('survives a reply that is nested too deeply for the log', async () => {
  const json = `{ "t": "iat", "r": "Hello", "x": ${'['.repeat(50_000)}${']'.repeat(50_000)} }`
  const frame = new TextEncoder().encode(`    ${json}`)
  new DataView(frame.buffer).setUint32(0, json.length)
  sockets[0]!.events.onMessage(frame)
  await vi.runOnlyPendingTimersAsync()
  expect(events.onParagraphsUpdate).toHaveBeenCalledOnce()
})

it('gives up on a service that cuts every connection', async () => {
  lose()
  for (const delay of [1000, 2000, 4000]) {
    expect(events.onError).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(delay)
    sockets.at(-1)!.events.onOpen()
    lose()
  }
  expect(sockets).toHaveLength(4)
  const message = 'Failed to reconnect after 3 attempts'
  expect(events.onError.mock.calls).toEqual([[{ code: 'NETWORK_ERROR', message }]])
})
