import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import { type WebSocket, WebSocketServer } from 'ws'
import { decodeFrame } from '@/common/speech-cloud-frame'
import { RealtimeWsClient } from './realtime-ws-client'

vi.mock('./socket-log', () => ({ log() {}, createNewLogFile() {} }))
vi.mock('electron', () => import('../../../host/net'))

const auth = {
  appid: '',
  bizid: '',
  accesskey: '',
  version: '',
  modelid: '',
  uid: '',
  session: '',
  traceid: '',
}

it('leaves a connection that takes no more sound, and sends on the next what had not left', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  const client = new RealtimeWsClient()
  onTestFinished(async () => {
    vi.restoreAllMocks()
    void client.stop()
    for (const socket of server.clients) socket.terminate()
    server.close()
  })
  await once(server, 'listening')
  client.initialize({
    wsUrl: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    getSourceLang: () => 'en-US',
    getTargetLang: () => 'cmn-Hans-CN',
    getAuth: () => auth,
    onParagraphsUpdate() {},
    onError() {},
  })
  await client.start()
  const [dead] = (await once(server, 'connection')) as [WebSocket]
  dead.pause()
  await vi.waitFor(() => expect(client.getStatus()).toBe('open'), 10_000)

  // More than the network holds between the two ends.
  const count = 300
  const piece = (number: number) => new Uint8Array(64_000).fill(number % 256)
  for (let number = 0; number < count; number++) client.sendAudio(piece(number))
  await new Promise(resolve => setTimeout(resolve, 50))
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 11_000)
  client.sendAudio(piece(count))

  const heard: number[] = []
  const [next] = (await once(server, 'connection')) as [WebSocket]
  next.on('message', (data: Buffer) => {
    heard.push(decodeFrame(Uint8Array.from(data)).payload[0]!)
  })
  await vi.waitFor(() => expect(heard.at(-1)).toBe(count % 256), 10_000)
  const first = count + 1 - heard.length
  expect(first).toBeGreaterThan(0)
  expect(heard).toEqual(heard.map((_, index) => (first + index) % 256))
})
