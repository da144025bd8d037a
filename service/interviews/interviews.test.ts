import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { interviewSound } from '../../native/stand-ins/interview'
import type { Fields } from '../fields'
import { type Service, startService } from '../server'
import { testClient } from '../test-client'

const PAYLOAD = 2560
const API = '/interview/v1'

let service: Service
let login: { userid: string; session: string }
let events: Fields[]

beforeAll(async () => {
  service = await startService({ port: 0 })
  login = service.control.accounts.signIn('13800000001')
})
afterAll(() => service.close())
beforeEach(() => {
  service.control.reset()
  service.control.interviews.answer({ thinking: 0, pause: 0 })
  events = []
})

async function call<Data>(path: string, fields: object) {
  const reply = await testClient(service).business(`${API}${path}`, fields, login)
  return reply.data as Data
}

async function connect(wsPath: string) {
  const socket = new WebSocket(service.origin.replace('https', 'wss') + wsPath, {
    ca: readFileSync(service.certificate.path),
  })
  socket.on('message', data => events.push(JSON.parse(`${data}`)))
  await new Promise(resolve => socket.once('open', resolve))
  return socket
}

function frame(seq: number, pcm: Buffer) {
  const head = Buffer.alloc(5)
  head.writeUInt32LE(seq, 1)
  return Buffer.concat([head, pcm])
}

const typed = (type: string) => events.filter(event => event.type === type)

it('hears a question, answers it with a point of the notes, and keeps the session', async () => {
  const text = 'I build search engines. I like tea.'
  service.control.interviews.parseTime(0)
  const { contentId } = await call<{ contentId: string }>('/session-context/create', {
    rawText: text,
  })
  const { draftText } = await call<{ draftText: string }>('/session-context/query', { contentId })
  expect(draftText).toContain('1. I build search engines.')
  const { profileId } = await call<{ profileId: string }>('/session-context/confirm', {
    contentId,
    confirmedText: draftText.replace('search', 'steam'),
  })
  const session = { language: 'en-US', profileId }
  const { wsPath } = await call<{ wsPath: string }>('/sessions', session)

  const socket = await connect(wsPath)
  const sound = interviewSound().subarray(0, PAYLOAD * 70)
  for (let seq = 0; seq * PAYLOAD < sound.length; seq++)
    socket.send(frame(seq, sound.subarray(seq * PAYLOAD, (seq + 1) * PAYLOAD)))
  await vi.waitFor(() => expect(typed('answer_done')).toHaveLength(1), 10_000)
  socket.send('{"type":"end"}')
  await vi.waitFor(() => expect(typed('session_ended')).toHaveLength(1))
  socket.close()

  const question = 'Could you tell me about yourself?'
  expect(typed('transcription').filter(({ seq }) => seq)).toMatchObject([
    { text: question, seq: 1 },
  ])
  expect(typed('answer_start')).toMatchObject([{ question }])
  const [{ answer }] = typed('answer_done') as [{ answer: string }]
  expect(answer).toContain('I build steam engines.')
  expect(
    typed('answer_chunk')
      .map(({ delta }) => delta)
      .join(''),
  ).toBe(answer)

  const listed = await call<{ items: { sessionUid: string }[] }>('/interview-history/sessions', {
    page: 1,
    pageSize: 20,
  })
  const [{ sessionUid }] = listed.items as [{ sessionUid: string }]
  const detail = await call<{ audioUrl: string }>('/interview-history/detail', { sessionUid })
  expect(detail).toMatchObject({ scene: question, turns: [{ question, answer }] })
  const { body } = await testClient(service).send(new URL(detail.audioUrl).pathname)
  expect(body.subarray(44).equals(sound)).toBe(true)
})

it.each([
  ['a gap in the sound', frame(1, Buffer.alloc(PAYLOAD))],
  ['half a sample', frame(0, Buffer.alloc(3))],
  ['an unknown order', '{"type":"dance"}'],
])('cuts a connection that sends %s', async (_, message) => {
  const session = { language: 'zh-CN', profileId: '' }
  const { wsPath } = await call<{ wsPath: string }>('/sessions', session)
  const socket = await connect(wsPath)
  const closed = new Promise(resolve => socket.once('close', resolve))
  socket.send(message)
  expect(await closed).toBe(1008)
  expect(events.at(-1)).toMatchObject({ type: 'error', fatal: true })
})
