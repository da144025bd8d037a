import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { meetingSound } from '../../native/stand-ins/meeting'
import {
  decodeFrame,
  encodeFrame,
  type FrameHeader,
  type FrameKind,
} from '../../src/common/speech-cloud-frame'
import { interpretationFrame } from '../../src/shell/realtime/interpretation-frame'
import { speechCloudClient } from '../keys'
import { type Service, startService } from '../server'
import { testClient } from '../test-client'

const PIECE = 1280

let service: Service
let login: { userid: string; session: string }
let socket: WebSocket
let replies: FrameHeader[]

beforeAll(async () => {
  service = await startService({ port: 0 })
  login = service.control.accounts.signIn('13800000001')
})
afterAll(() => service.close())
beforeEach(async () => {
  service.control.reset()
  replies = []
  socket = new WebSocket(`${service.origin.replace('https', 'wss')}/interpretation`, {
    ca: readFileSync(service.certificate.path),
  })
  socket.on('message', (data: Buffer) => replies.push(decodeFrame(Uint8Array.from(data)).header))
  await new Promise(resolve => socket.once('open', resolve))
  return () => socket.close()
})

function frame(kind: FrameKind, pcm?: Uint8Array, recordId = '') {
  const { pver, ...client } = speechCloudClient
  const content = {
    cid: 'one',
    sourceLang: 'en-US',
    targetLang: 'cmn-Hans-CN',
    auth: { ...client, version: pver, uid: login.userid, session: login.session, traceid: 'a' },
    autoDirection: true,
    recordId,
  }
  return interpretationFrame(content, kind, pcm)
}

async function speak(sound: Buffer) {
  for (let start = 0; start < sound.length; start += PIECE) {
    socket.send(frame({ type: 'data' }, sound.subarray(start, start + PIECE)))
  }
  socket.send(frame({ type: 'data', lastFrame: true }, Buffer.alloc(0)))
  socket.send(frame({ type: 'close', lastSession: true }))
  // Only an end that is told again is answered, after everything else.
  socket.send(frame({ type: 'close', lastSession: true }))
  await vi.waitFor(() => expect(replies.at(-1)).toMatchObject({ c: '070403', l: true }), 10_000)
}

const finals = (kind: string) =>
  replies.filter(({ t, pgs }) => t === kind && pgs === 'true').map(({ r }) => `${r}`.trim())

it('captions the meeting and puts it into the library with its sound', async () => {
  const sound = meetingSound().subarray(0, PIECE * 180)
  await speak(sound)
  expect(finals('iat')).toEqual([
    'Good morning, everyone, and thank you for coming.',
    'We have three points today, and ten minutes.',
  ])
  expect(finals('its')).toEqual(['大家早上好，谢谢各位到来。', '今天有三件事，用十分钟。'])

  socket.close()
  const client = testClient(service)
  const listed = () => client.business('/business/v1/webSimulRecordList', { pageSize: 9 }, login)
  await vi.waitFor(
    async () =>
      expect((await listed()).data).toMatchObject([{ scene: 'simul', status: 'COMPLETE' }]),
    10_000,
  )
  const [{ sourceAudioUrl }] = (await listed()).data as [{ sourceAudioUrl: string }]
  const { body } = await client.send(new URL(sourceAudioUrl).pathname)
  expect(body.subarray(44).equals(sound)).toBe(true)
})

it('says of other sound only how long someone spoke', async () => {
  const sound = Buffer.alloc(PIECE * 100)
  for (let at = 0; at < PIECE * 50; at += 2) sound.writeInt16LE(4000 * Math.sin(at / 20), at)
  await speak(sound)
  expect(finals('iat')).toEqual(['(Someone spoke for 2 seconds.)'])
  expect(finals('its')).toEqual(['（有人说了 2 秒）'])
})

/** A correct frame with something else in its header. */
function changed(change: (header: { c: Record<'base' | 'param', FrameHeader> }) => void) {
  const { header, payload } = decodeFrame(frame({ type: 'data' }, Buffer.alloc(PIECE)))
  change(header as never)
  return encodeFrame(header, payload)
}

it.each<[what: string, message: () => string | Uint8Array, code: string]>([
  ['a text message', () => '{}', '010003'],
  ['half a frame', () => frame({ type: 'data' }).subarray(0, 50), '010003'],
  ['half a sample', () => frame({ type: 'data' }, Buffer.alloc(3)), '010003'],
  ['another codec', () => changed(({ c }) => (c.param.reqcodec = { rate: 8000 })), '010003'],
  ['an unknown language', () => changed(({ c }) => (c.param.target = 'xx')), '020002'],
  ['an unknown record', () => frame({ type: 'data' }, Buffer.alloc(2), 'a'), '408011'],
  [
    'a wrong session',
    () => changed(({ c }) => (c.base.logooninfo = { session: 'x', traceid: 'a' })),
    '070007',
  ],
])('refuses %s', async (_, message, code) => {
  socket.send(message())
  await vi.waitFor(() => expect(replies).toMatchObject([{ c: code }]), 10_000)
  expect(service.control.interpretation.records()).toEqual([])
})
