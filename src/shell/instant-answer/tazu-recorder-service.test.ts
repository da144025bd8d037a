/*
 * Drives `TazuRecorderService` and its real connection client against a fake socket and a fake
 * capture, so that the tests see what goes over the line and what the pages are told. `start`
 * begins a session and opens its connection, `hear` feeds in sound, `tell` speaks as the service,
 * and `sentOn` reads back what was sent. Statuses, server events and error codes all land in the
 * one list `events`, which makes their order testable. Time is fake, so a wait passes only when a
 * test advances the timers.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { TazuStartOptions } from '../bridge/contract'
import { LostConnection, type SocketEvents } from '../socket'
import { TazuRecorderService } from './tazu-recorder-service'

interface Connection extends SocketEvents {
  sent: (string | Uint8Array)[]
  isOpen: boolean
  /** Bytes that the network has not taken. */
  unsent: number
  isClosed: boolean
  /** Whether the service confirms that it is closed. */
  isAlive: boolean
}

const connections = vi.hoisted(() => [] as Connection[])
const capture = vi.hoisted(() => ({ pause: vi.fn(), stop: vi.fn(async () => {}) }))
/**
 * The second argument is declared so that `hear` can take the recorder's callback from the
 * recorded call.
 */
const startCapture = vi.hoisted(() =>
  vi.fn((_source: object, _onSound: (pcm: Uint8Array) => void) => capture),
)
vi.mock('electron', () => ({ net: {} }))
// Fake timers don't drive this module, so the recorder's `afterReply` resolves at once instead of
// waiting for a real turn of the event loop.
vi.mock('node:timers/promises', () => ({ setImmediate: async () => {} }))
vi.mock('./answer-log', () => ({ tazuLog() {}, startTazuLog() {} }))
vi.mock('../sound-capture', () => ({
  startCapture,
  isCaptureAvailable: () => true,
  soundDevices: () => ({
    checkVirtualDriver: () => ({ installed: true }),
    pickDefaultOutputDevice: () => 'Speakers',
  }),
}))
// All but `openSocket` stays real, so the `LostConnection` that the tests raise is the class the
// code knows.
vi.mock('../socket', async original => ({
  ...(await original<object>()),
  openSocket(_url: string, events: SocketEvents) {
    const connection: Connection = {
      ...events,
      sent: [],
      isOpen: true,
      unsent: 0,
      isClosed: false,
      isAlive: true,
    }
    connections.push(connection)
    // Getters, because a test changes `isOpen` and `unsent` on the connection after the socket was
    // made.
    return {
      get isOpen() {
        return connection.isOpen
      },
      get unsent() {
        return connection.unsent
      },
      send: (message: string | Uint8Array) => connection.sent.push(message),
      letGo: () => {
        connection.isClosed = true
      },
      close: async () => connection.isAlive,
    }
  },
}))

const options: TazuStartOptions = {
  language: 'en',
  outputDevice: 'default',
  recordType: 1,
  wsUrl: 'wss://service/answers?ticket=1',
  sessionId: 'one',
}

let events: string[]
let recorder: TazuRecorderService

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['error', 'warn'] as const)
    vi.spyOn(console, level).mockReturnValue(undefined)
  // The capture is shared by all tests; a failure set up for one call must not be left for the
  // next test.
  capture.pause.mockReset()
  capture.stop.mockReset()
  startCapture.mockClear()
  connections.length = 0
  events = []
  recorder = new TazuRecorderService({
    onStatusChange: status => events.push(status),
    onServerEvent: event => events.push(event.type),
    onError: ({ code }) => events.push(code),
  })
  // Vitest runs a function returned from here after the test, as its cleanup.
  return () => vi.useRealTimers()
})

/**
 * Speaks to the latest capture, which after a resume is the new one.
 */
const hear = (length = 1280) => startCapture.mock.lastCall![1](new Uint8Array(length).fill(7))

/** Length and number of each frame of sound, and the texts between them. */
const sentOn = ({ sent }: Connection) =>
  sent.map(message => {
    if (typeof message === 'string') return JSON.parse(message).type
    // The number is the little-endian 32 bits after the first byte. The offset counts, since a
    // frame may be a view into a larger buffer.
    return [message.length, new DataView(message.buffer, message.byteOffset).getUint32(1, true)]
  })

const tell = (connection: Connection, event: object) =>
  connection.onMessage(new TextEncoder().encode(JSON.stringify(event)))

function start() {
  expect(recorder.startRecording(options)).toEqual({ success: true })
  // The latest one, as some tests start several sessions.
  const connection = connections.at(-1)!
  connection.onOpen()
  return connection
}

it('sends all sound in numbered frames, over a pause, and says when it ends', async () => {
  expect(recorder.startRecording(options)).toEqual({ success: true })
  hear()
  const connection = connections[0]!
  connection.onOpen()
  for (let count = 0; count < 3; count++) hear()
  recorder.pauseRecording()
  expect(await recorder.resumeRecording()).toBe(true)
  hear()
  hear(3)
  hear(640)
  // Both calls share one stop, hence the two equal results below.
  const stopped = Promise.all([recorder.stopRecording(), recorder.stopRecording()])
  await vi.advanceTimersByTimeAsync(0)
  expect(connection.isClosed).toBe(false)
  tell(connection, { type: 'session_ended' })
  await vi.advanceTimersByTimeAsync(50)
  expect(await stopped).toEqual(Array(2).fill({ success: true, isSaved: true }))
  // Each frame has 5 bytes before its sound. The payloads of 2560, 2560 and 640 make 5760, which
  // is the four pieces of 1280 heard after the opening plus the last 640.
  expect(sentOn(connection)).toEqual([[2565, 0], [2565, 1], [645, 2], 'end'])
  expect(connection.isClosed).toBe(true)
  expect(events).toEqual(['recording', 'paused', 'recording', 'stopped', 'session_ended'])
})

it('gives a slow line its time, and takes a session for saved only where the end is confirmed', async () => {
  const slow = start()
  slow.unsent = 30_000
  const saved = recorder.stopRecording()
  // Six steps of 7 s make 42 s, during which the unsent bytes shrink by 5000 at a time; such a
  // line must not be given up.
  for (; slow.unsent > 0; slow.unsent -= 5000) await vi.advanceTimersByTimeAsync(7000)
  expect(slow.isClosed).toBe(false)
  await vi.advanceTimersByTimeAsync(300)
  expect(await saved).toEqual({ success: true, isSaved: true })

  // 1000 is the normal close of a WebSocket and 1011 a failure of the server. Even 1000 doesn't
  // count where the line was no longer open at the stop.
  for (const [isOpen, code, isSaved] of [
    [true, 1000, true],
    [true, 1011, false],
    [false, 1000, false],
  ] as const) {
    const connection = start()
    connection.isOpen = isOpen
    const stopped = recorder.stopRecording()
    await vi.advanceTimersByTimeAsync(50)
    connection.onLost(new LostConnection('closed', code))
    await vi.advanceTimersByTimeAsync(50)
    expect(await stopped).toEqual({ success: true, isSaved })
  }

  const dead = start()
  dead.isAlive = false
  const lost = recorder.stopRecording()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await lost).toEqual({ success: true, isSaved: false })
  expect(dead.isClosed).toBe(true)
})

it('goes on over a new connection only when told to, counts anew, and keeps the chosen language', async () => {
  const first = start()
  first.onLost(new LostConnection('lost', 1006))
  expect(events).toEqual(['recording', 'WS_CLOSED'])
  // A lost connection leaves the status at "recording", and only a paused session can be resumed.
  recorder.pauseRecording()
  recorder.changeLanguage('zh')
  const resumed = recorder.resumeRecording()
  // Still the capture of the start: the new one waits until the connection is open.
  expect(startCapture).toHaveBeenCalledOnce()
  connections[1]!.onOpen()
  expect(await resumed).toBe(true)
  // Fills exactly one frame. It is number 0 again, and the language was sent before it.
  hear(2560)
  expect(sentOn(connections[1]!)).toEqual(['set_answer_language', [2565, 0]])
})

it('gives up a connection that is being made when the session ends, and tells nobody', async () => {
  recorder.startRecording(options)
  await recorder.stopRecording()
  expect(events).toEqual(['recording', 'stopped'])

  start().onLost(new LostConnection('lost', 1006))
  recorder.pauseRecording()
  // The recorder's callbacks read this variable when they push, so a new list takes effect at
  // once.
  events = []
  const resumed = recorder.resumeRecording()
  await recorder.stopRecording()
  expect(await resumed).toBe(false)
  expect(events).toEqual(['stopped'])
  // Once for each start; the resume that was given up began no capture.
  expect(startCapture).toHaveBeenCalledTimes(2)
})

it('still records, and says so, when a pause fails', () => {
  const connection = start()
  capture.pause.mockImplementationOnce(() => {
    throw new Error('busy')
  })
  recorder.pauseRecording()
  expect(events).toEqual(['recording', 'PAUSE_FAILED'])
  hear(2560)
  expect(sentOn(connection)).toEqual([[2565, 0]])
  // The failure was set up for one call only, so this pause succeeds.
  recorder.pauseRecording()
  expect(recorder.getStatus()).toBe('paused')
})

it('is ready for the next connection where the last one is lost and the capture does not pause', async () => {
  start().onLost(new LostConnection('lost', 1006))
  capture.pause.mockImplementationOnce(() => {
    throw new Error('busy')
  })
  // Unlike in the test before, no connection is open: the failed pause still ends in "paused" and
  // raises no PAUSE_FAILED.
  recorder.pauseRecording()
  const resumed = recorder.resumeRecording()
  connections[1]!.onOpen()
  expect(await resumed).toBe(true)
  expect(events).toEqual(['recording', 'WS_CLOSED', 'paused', 'recording'])
})

it('keeps a session that it can not end, so that the next try can', async () => {
  const connection = start()
  capture.stop.mockRejectedValueOnce(new Error('held'))
  expect(await recorder.stopRecording()).toEqual({ success: false, error: 'held' })
  expect(recorder.getStatus()).toBe('paused')
  expect(connection.isClosed).toBe(false)
  const stopped = recorder.stopRecording()
  await vi.advanceTimersByTimeAsync(0)
  // "stopped" comes as soon as the sound is let go of, before the service has confirmed the end.
  expect(events).toEqual(['recording', 'paused', 'stopped'])
  await vi.advanceTimersByTimeAsync(300)
  expect(await stopped).toEqual({ success: true, isSaved: true })
})

it('ends a paused session before the next one, whose pages hear nothing of it any more', async () => {
  const former = start()
  recorder.pauseRecording()
  // Only a session that is recording refuses a new start; a paused one is abandoned for it.
  const next = start()
  tell(former, { type: 'session_ended' })
  await vi.advanceTimersByTimeAsync(50)
  expect(former.isClosed).toBe(true)
  events = []
  tell(former, { type: 'answer_done', qaId: '1' })
  expect(events).toEqual([])
  tell(next, { type: 'answer_done', qaId: '1' })
  expect(events).toEqual(['answer_done'])
})
