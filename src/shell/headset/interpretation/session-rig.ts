/** For tests: earbuds and a service that do what a test tells them. */
import { vi } from 'vitest'
import type {
  AiSimulSessionEvent,
  AiSimulSide,
  AiSimulStartOptions,
  HeadsetDataFrame,
  HeadsetEvent,
  HeadsetSnapshot,
} from '../../bridge/contract'
import type { OpenSocket, SocketEvents } from '../../socket'
import { wait } from '../../waiting'
import type { HeadsetSdkManager } from '../earbuds/headset-sdk'
import { HeadsetService } from '../earbuds/headset-service'
import { decodeBinaryFrame, encodeBinaryFrame } from './route/frame'
import { AiSimultaneousInterpretationService } from './service'

/**
 * Gives a new object on each call, so a test can alter its options without touching another
 * test's. The duration limit comes to 3,600,000 ms, one hour.
 */
export const startOptions = (): AiSimulStartOptions => ({
  sourceLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  domain: 'general',
  durationLimitMs: 60 * 60 * 1000,
  login: { uid: 'user', session: 'secret-login' },
  listening: { self: 'bilingual', peer: 'bilingual' },
  voice: {
    roleReplicationEnabled: false,
    sourceLanguage: { voiceName: 'catherine', speed: 50 },
    targetLanguage: { voiceName: 'xiaoyuan', speed: 50 },
  },
  greeting: { enabled: false },
})

interface Header {
  type: string
  cid: string
  l: boolean
  c: {
    param: { assistant: boolean; recordid: string; lastsession: boolean; [name: string]: unknown }
  }
}

/** A connection as the service sees it. */
class RigSocket {
  /**
   * Turns true when the delayed open runs, and false again on a cut or a letting go; replies are
   * dropped while it is false.
   */
  isOpen = false
  isLetGo = false
  unsent = 0
  /**
   * The first header is the handshake, from which the cid and the side are read. Headers and
   * payloads are pushed together, so the same index belongs to the same frame.
   */
  readonly headers: Header[] = []
  readonly payloads: Uint8Array[] = []

  constructor(
    readonly url: string,
    private readonly events: SocketEvents,
    private readonly answer: (socket: RigSocket, header: Header) => void,
  ) {}

  get cid() {
    return this.headers[0]?.cid
  }

  /**
   * Reads as 'local' before the first frame too, so check that there are headers before relying on
   * it.
   */
  get side(): AiSimulSide {
    return this.headers[0]?.c.param.assistant ? 'remote' : 'local'
  }

  /**
   * Comes from a timer, so the socket may have been let go in the meantime; it then stays closed
   * and reports nothing.
   */
  open() {
    if (this.isLetGo) return
    this.isOpen = true
    this.events.onOpen()
  }

  /**
   * Text goes straight to the answer and isn't kept. A binary frame must be kept before it is
   * answered, because the answer knows the handshake by there being exactly one header.
   */
  send(message: string | Uint8Array<ArrayBuffer>) {
    if (typeof message === 'string') return this.answer(this, JSON.parse(message))
    const { meta, payload } = decodeBinaryFrame(message)
    this.headers.push(meta as unknown as Header)
    this.payloads.push(payload)
    this.answer(this, meta as unknown as Header)
  }

  /**
   * The given header is spread last, so its own code replaces the '000000' of success.
   */
  reply(header: object, payload?: Uint8Array) {
    if (!this.isOpen) return
    this.events.onMessage(encodeBinaryFrame({ cid: this.cid, c: '000000', ...header }, payload))
  }

  /**
   * A loss from the far side: unlike letting go, it tells the listener. 1006 is the WebSocket code
   * for a connection that ended without a close frame.
   */
  cut() {
    this.isOpen = false
    this.events.onLost(Object.assign(new Error('cut'), { code: 1006, reason: '' }))
  }

  letGo() {
    this.isLetGo = true
    this.isOpen = false
  }

  async close() {
    this.letGo()
    return true
  }
}

/** Answers as the service does, unless a test has other plans. */
class RigService {
  readonly sockets: RigSocket[] = []
  /**
   * Keyed by record id. A new handshake with a known id writes its entry afresh, so the record is
   * open again and the number of records stays the same.
   */
  readonly records = new Map<string, { side: AiSimulSide; twin: unknown; isClosed: boolean }>()
  /** Codes for the next handshakes; "refuse" cuts the connection, "silent" says nothing. */
  handshakes: string[] = []
  /** Confirms also the ends of connections after which their records go on. */
  confirmsPauses = true

  /**
   * An arrow function, because it is handed over without its object. The delay lets the caller
   * have the socket before the opening is reported.
   */
  open: OpenSocket = (url, events) => {
    const socket = new RigSocket(url, events, (socket, header) => this.#answer(socket, header))
    this.sockets.push(socket)
    setTimeout(() => socket.open(), 10)
    return socket
  }

  /**
   * Searches from the newest and passes over sockets that have sent no frame yet. A test must
   * first let the handshake of that side happen, or there is nothing to find.
   */
  latest(side: AiSimulSide) {
    return this.sockets.findLast(socket => socket.headers.length > 0 && socket.side === side)!
  }

  #answer(socket: RigSocket, { type, c: { param } }: Header) {
    if (socket.headers.length === 1) {
      // Both sides draw from the same queue, one entry for each handshake, so the order of
      // connecting decides which side gets which answer.
      const order = this.handshakes.shift()
      if (order === 'silent') return
      if (order === 'refuse') return socket.cut()
      if (order) return socket.reply({ t: 'ctr', c: order, d: 'No' })
      // A handshake that names a record carries it on; otherwise the id is new: with two records
      // present, it is "record-3".
      const id = param.recordid || `record-${this.records.size + 1}`
      const { side } = socket
      this.records.set(id, { side, twin: param.twinrecordid, isClosed: false })
      socket.reply({ t: 'ctr', s: 'service-session', recordid: id })
    }
    // The last close of a record is confirmed in every case, others only while pauses are
    // confirmed.
    if (type !== 'close' || !(param.lastsession || this.confirmsPauses)) return
    const id = param.recordid
    if (param.lastsession) this.records.get(id)!.isClosed = true
    socket.reply({ t: 'ctr', l: true, recordid: id })
  }
}

/** The headset's SDK; every call can be made to hang, fail or take a second by its name. */
class RigHeadset {
  /**
   * Noted before a call is delayed, hung or failed, so attempts that came to nothing are listed as
   * well.
   */
  readonly calls: [name: string, ...args: unknown[]][] = []
  readonly hanging = new Set<string>()
  readonly failing = new Set<string>()
  readonly slow = new Set<string>()
  workState = 4
  snapshot: HeadsetSnapshot = {
    bluetoothState: 'poweredOn',
    connectionState: 'connected',
    connectedDevice: { deviceId: 'headset-1', name: 'Headset' },
    deviceInfo: { caseSerialNumber: 'CASE-12345678', leftState: 'wear', rightState: 'wear' },
    transportInfo: {
      serviceReady: true,
      writeReady: true,
      notifyReady: true,
      maximumWriteLength: 512,
    },
    recorderState: 'idle',
  }
  /**
   * Holds one handler for each event; registering another replaces the first.
   */
  readonly #handlers = new Map<string, (payload: unknown) => void>()

  /** What the recorder and the players were told. */
  get isRecording() {
    return this.snapshot.recorderState === 'recording'
  }

  /**
   * Gives the arguments without the name: sound switched on and then off reads as [[true],
   * [false]].
   */
  named(name: string) {
    return this.calls.filter(call => call[0] === name).map(([, ...args]) => args)
  }

  emit<Name extends HeadsetEvent['event']>(
    event: Name,
    payload: Extract<HeadsetEvent, { event: Name }>['payload'],
  ) {
    this.#handlers.get(event)?.(payload)
  }

  /**
   * The frame is spread last, so a test can give another session id, for instance, in place of the
   * active one.
   */
  hear(frame: Partial<HeadsetDataFrame>) {
    this.#handlers.get('data')?.({
      sessionId: this.snapshot.activeSessionId,
      compressionRatio: '16:1',
      timestampMilliseconds: Date.now(),
      ...frame,
    })
  }

  readonly manager = {
    on: (event: string, handler: (payload: unknown) => void) => this.#handlers.set(event, handler),
    getCapabilities: () => ({}),
    // A copy, since the recorder's state is later changed in place and would otherwise change in
    // the caller's hands.
    getSnapshot: () => this.#do('getSnapshot', () => structuredClone(this.snapshot)),
    getDeviceInfo: () => this.#do('getDeviceInfo', () => this.snapshot.deviceInfo ?? {}),
    getDeviceState: () => this.#do('getDeviceState', () => this.snapshot.deviceInfo ?? {}),
    getWorkState: () => this.#do('getWorkState', () => ({ state: this.workState })),
    // The short names here and below, not the method names, are what a test puts into the sets and
    // looks up among the calls.
    setOriginalSoundEnabled: (on: boolean) => this.#do('original', () => {}, on),
    setTranslatedSoundEnabled: (on: boolean) => this.#do('translated', () => {}, on),
    setOriginalSideSoundState: (state: object) => this.#do('sides', () => {}, state),
    recorder: {
      start: (options: { sessionId: string }) =>
        this.#do('recorder.start', () => this.#record('recording', options.sessionId), options),
      pause: (options: object) => this.#do('recorder.pause', () => this.#record('paused'), options),
      resume: (options: object) =>
        this.#do('recorder.resume', () => this.#record('recording'), options),
      stop: (id: string) => this.#do('recorder.stop', () => this.#record('idle'), id),
    },
    player: {
      start: (options: object) => this.#do('player.start', () => {}, options),
      feed: (options: object) => this.#do('player.feed', () => {}, options),
      stop: (options: object) => this.#do('player.stop', () => {}, options),
    },
    release() {},
  } as unknown as HeadsetSdkManager

  /**
   * Pausing and resuming give no id and so keep the active one; going idle clears it.
   */
  #record(recorderState: HeadsetSnapshot['recorderState'], id = this.snapshot.activeSessionId) {
    this.snapshot.recorderState = recorderState
    this.snapshot.activeSessionId = recorderState === 'idle' ? undefined : id
  }

  /**
   * The work runs only if the call neither hangs nor fails, so a failed "recorder.start" leaves
   * the recorder as it was. A name that is both slow and failing fails after its second.
   */
  async #do<Result>(name: string, work: () => Result, ...args: unknown[]) {
    this.calls.push([name, ...args])
    if (this.slow.has(name)) await wait(1000)
    if (this.hanging.has(name)) await new Promise(() => {})
    if (this.failing.has(name)) throw new Error(`${name} failed`)
    return work()
  }
}

/**
 * Needs Vitest's fake timers, as the passing of time is driven through them.
 */
export function createRig() {
  const headset = new RigHeadset()
  const cloud = new RigService()
  const log: Record<string, unknown>[] = []
  // Each line is parsed as it comes, so tests read the log as objects.
  const lines = { path: '', append: async (line: string) => void log.push(JSON.parse(line)) }
  const encoder = { encode: () => new Uint8Array(40).fill(7), close() {} }
  const service = new AiSimultaneousInterpretationService({
    headset: new HeadsetService('win32', () => ({ getBluetoothManager: () => headset.manager })),
    openSocket: cloud.open,
    createOpusEncoder: () => encoder,
    createLogFile: () => lines,
    application: { mode: 'test', appVersion: '1', platform: 'win32', arch: 'x64' },
  })
  const events: AiSimulSessionEvent[] = []
  // Copied on arrival, so that an entry shows the event as it was then, whatever happens to the
  // object later.
  service.subscribe(event => events.push(structuredClone(event)))
  return {
    headset,
    cloud,
    service,
    events,
    log,
    logged: (event: string) => log.filter(entry => entry.event === event),
    // Pairs of status and pause cause, in order. The double brackets keep each pair whole, as
    // flatMap removes one level.
    statuses: () =>
      events.flatMap(event => (event.type === 'status' ? [[event.status, event.pauseCause]] : [])),
    errors: () => events.flatMap(event => (event.type === 'error' ? [event.error] : [])),
    ended: () => events.filter(event => event.type === 'ended'),
    pass: (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds),
    /** Starts a session and lets it come to life. */
    async run(change: Partial<AiSimulStartOptions> = {}) {
      // Not awaited yet: sockets open on a timer, so time must move on first. The change replaces
      // whole top-level options; a new "listening" must name both sides.
      const start = service.start({ ...startOptions(), ...change })
      await vi.advanceTimersByTimeAsync(100)
      // The caller waits here for the start itself, so one that needs more than these 100 ms stays
      // pending until time is moved further; call the service directly for such a test.
      return start
    },
  }
}
