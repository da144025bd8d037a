/*
 * Runs the client against a real local server that counts the connections and lets each test
 * decide what happens to them. Only the timers are faked, so waits of many seconds pass at once
 * while sockets and setImmediate work as usual. Each test therefore alternates between letting
 * real network events arrive and moving the clock on.
 */
import { createServer } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ScreenshotWsClient } from './screenshot-ws-client'

vi.mock('electron', () => import('../../../host/net'))
vi.mock('../system', () => ({ isMac: false, isWindows: false }))

const auth = {
  appid: '',
  bizid: '',
  accesskey: 'key',
  version: '',
  modelid: '',
  uid: '',
  session: 'secret',
  traceid: 'a',
}

/** What a connection gets; without one nothing answers. */
let answer: (socket: Socket) => void
let connections: number
let client: ScreenshotWsClient

beforeEach(async () => {
  connections = 0
  // An upgraded socket no longer belongs to the HTTP server and closing the server would leave it
  // open, so each is destroyed by hand.
  const open = new Set<Socket>()
  const server = createServer().on('upgrade', (_, socket: Socket) => {
    connections += 1
    open.add(socket)
    answer(socket)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  // Before translate runs, so that the client's timeout and reconnect delays use the faked clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockReturnValue(undefined)
  client = new ScreenshotWsClient(new Uint8Array(4), {
    wsUrl: `ws://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    auth,
    sourceLang: 'lang-Auto',
    targetLang: 'en-US',
  })
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => {
    for (const socket of open) socket.destroy()
    server.close()
  }
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const connected = async (times: number) => {
  while (connections < times) await new Promise(setImmediate)
  // The client has to hear of the end as well.
  for (let turn = 0; turn < 50; turn++) await new Promise(setImmediate)
}

it('connects again after 1, 2 and 4 seconds, and then gives up', async () => {
  answer = socket => socket.destroy()
  // The expectation is attached before the clock moves, so the rejection is never without a
  // handler.
  const result = expect(client.translate()).rejects.toThrow(/^网络异常: ./)
  await connected(1)
  for (const [index, delay] of [1000, 2000, 4000].entries()) {
    // One millisecond short of the delay nothing may have happened; the next one brings the
    // connection.
    await vi.advanceTimersByTimeAsync(delay - 1)
    expect(connections).toBe(index + 1)
    await vi.advanceTimersByTimeAsync(1)
    await connected(index + 2)
  }
  await result
  await vi.advanceTimersByTimeAsync(20_000)
  // The first connection and three more.
  expect(connections).toBe(4)
})

it('ends a silent connection after 30 seconds', async () => {
  // The socket stays open without an answer, so nothing is lost and only the timeout can end the
  // request.
  answer = () => {}
  const result = expect(client.translate()).rejects.toThrow('翻译请求超时')
  await connected(1)
  await vi.advanceTimersByTimeAsync(30_000)
  await result
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connections).toBe(1)
})

it('makes no further connection once it is cancelled', async () => {
  answer = socket => socket.destroy()
  const result = expect(client.translate()).rejects.toMatchObject({ name: 'AbortError' })
  await connected(1)
  // The first reconnect is still waiting for its second to pass; when it fires, it must find the
  // request over.
  client.abort()
  await result
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connections).toBe(1)
})
