import { messageOf } from '@/common/error-message'
import {
  decodeFrame,
  type FrameHeader,
  type FrameKind,
  SESSION_OVER,
  SUCCESS,
} from '@/common/speech-cloud-frame'
import { isInOrder, LostConnection, openSocket, type Socket } from '../socket'
import { until, wait } from '../waiting'
import { log } from './socket-log'

/** How long a connection may take to open before it counts as failed. */
const CONNECT_LIMIT = 10_000
/** A connection that has taken nothing for so long is dead, though nobody has closed it. */
const STALL_LIMIT = 10_000
/** The service may have last words after the end; when it is silent for so long, it has said them. */
const LAST_WORDS_PAUSE = 1000
/** The service gets this long to take a final frame before the next one. */
const FINAL_FRAME_PAUSE = 100
/** The network gets no more than this at once: what it holds can't be taken back from a dead line. */
const MOST_UNDERWAY = 64_000
const PUMP_INTERVAL = 50

/** What became of an end. "refused": the service has it, but had refused what came before. */
type ConnectionEnd = 'taken' | 'refused' | 'lost'

interface ConnectionOptions {
  url: string
  /** Sound from before, which goes first. */
  sound: Uint8Array[]
  buildFrame(kind: FrameKind, pcm?: Uint8Array): Uint8Array<ArrayBuffer>
  onOpen(): void
  /** Also while the connection ends. */
  onReply(header: FrameHeader): void
  /** It failed, or ended though nobody has asked for it. */
  onLost(cause: LostConnection): void
}

/** One connection to the interpretation service. Its sound leaves in order, as fast as the network takes it. */
export class InterpretationConnection {
  readonly #options: ConnectionOptions
  readonly #socket: Socket
  #waiting: Uint8Array[]
  /** Handed to the network, which has not taken it yet. */
  #underway: { pcm: Uint8Array; size: number }[] = []
  #pump: NodeJS.Timeout | undefined
  #lastTaken = 0
  #lastReply = 0
  #hasSent = false
  #isRefused = false
  /** "closing": the closing frame has left. */
  #phase: 'serving' | 'ending' | 'closing' = 'serving'
  #end: ConnectionEnd | undefined

  /** Raises an error for an invalid address. */
  constructor(options: ConnectionOptions) {
    this.#options = options
    this.#waiting = options.sound
    const events = {
      onOpen: () => {
        options.onOpen()
        this.#sendSound()
      },
      onMessage: (bytes: Uint8Array<ArrayBuffer>) => this.#receive(bytes),
      onLost: (cause: LostConnection) => this.#lose(cause),
    }
    this.#socket = openSocket(options.url, events, CONNECT_LIMIT)
  }

  /** The sound that hasn't left, oldest first. */
  get unsent() {
    return [...this.#underway.map(({ pcm }) => pcm), ...this.#waiting]
  }

  /** The service has got sound, or is about to. */
  get hasSound() {
    return this.#hasSent || this.#waiting.length > 0
  }

  send(pcm: Uint8Array) {
    this.#waiting.push(pcm)
    this.#sendSound()
  }

  /** Sends what is left and the last frames; settles when the service has them, or never will. */
  async end(lastSession: boolean): Promise<ConnectionEnd> {
    this.#phase = 'ending'
    await until(() => this.#end !== undefined || this.unsent.length === 0)
    if (this.#hasSent && !this.#end) {
      this.#socket.send(
        this.#options.buildFrame({ type: 'data', lastFrame: true }, new Uint8Array()),
      )
      log('INFO', 'Sent last audio frame', { lastSession })
      await wait(FINAL_FRAME_PAUSE)
    }
    if (!this.#end) {
      this.#socket.send(this.#options.buildFrame({ type: 'close', lastSession }))
      this.#phase = 'closing'
      this.#lastReply = performance.now()
      const isSilent = () => performance.now() - this.#lastReply > LAST_WORDS_PAUSE
      await until(() => this.#end !== undefined || isSilent())
    }
    return this.#end ?? ((await this.#socket.close()) ? this.#answer : 'lost')
  }

  /** From here on its owner hears nothing of it. */
  letGo() {
    clearTimeout(this.#pump)
    this.#socket.letGo()
  }

  get #answer() {
    return this.#isRefused ? 'refused' : 'taken'
  }

  #sendSound() {
    clearTimeout(this.#pump)
    if (!this.#socket.isOpen) return
    this.#forgetTaken()
    while (this.#waiting.length > 0 && this.#socket.unsent < MOST_UNDERWAY) {
      const pcm = this.#waiting.shift()!
      const frame = this.#options.buildFrame({ type: 'data' }, pcm)
      if (this.#underway.length === 0) this.#lastTaken = performance.now()
      this.#underway.push({ pcm, size: frame.length })
      this.#socket.send(frame)
      this.#hasSent = true
    }
    if (this.#underway.length === 0) return
    if (performance.now() - this.#lastTaken > STALL_LIMIT) {
      this.letGo()
      return this.#lose(new LostConnection('The network takes no more sound'))
    }
    this.#pump = setTimeout(() => this.#sendSound(), PUMP_INTERVAL)
  }

  /** The network takes everything in its order, so that it holds the newest. */
  #forgetTaken() {
    const held = this.#socket.unsent
    let newer = this.#underway.reduce((sum, { size }) => sum + size, 0)
    while (this.#underway.length > 0) {
      newer -= this.#underway[0]!.size
      if (newer < held) return
      this.#underway.shift()
      this.#lastTaken = performance.now()
    }
  }

  #receive(bytes: Uint8Array<ArrayBuffer>) {
    this.#lastReply = performance.now()
    try {
      const { header } = decodeFrame(bytes)
      // Writing to the console takes longer than all the rest: the caption goes first.
      setImmediate(log, 'INFO', 'Received message', header)
      const isOver = this.#phase === 'closing' && header.l === true && header.c === SESSION_OVER
      this.#isRefused = !isOver && typeof header.c === 'string' && !['', SUCCESS].includes(header.c)
      if (!isOver) this.#options.onReply(header)
    } catch (error) {
      log('ERROR', 'Failed to decode frame', { error: messageOf(error) })
    }
  }

  #lose(cause: LostConnection) {
    clearTimeout(this.#pump)
    this.#forgetTaken()
    if (this.#phase === 'serving') return this.#options.onLost(cause)
    this.#end ??= this.#phase === 'closing' && isInOrder(cause.code) ? this.#answer : 'lost'
  }
}
