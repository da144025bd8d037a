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
/** A connection that is cut sooner has served nobody: it counts as failed. */
const SHORTEST_CONNECTION = 3000
/** A connection that has taken nothing for so long is dead, though nobody has closed it. */
const STALL_LIMIT = 10_000
/** The service may have last words after the end; when it is silent for so long, it has said them. */
const LAST_WORDS_PAUSE = 1000
/** One that never falls silent has said them by then. */
const LAST_WORDS_LIMIT = 10_000
/** The service gets this long to take a final frame before the next one. */
const FINAL_FRAME_PAUSE = 100
/** Bytes, about a minute: a service that hears only silence says nothing, and needs no more of it again. */
const MOST_REPEATED = 3_840_000
/** Bytes, about five seconds: so much may be on its way while the service ends the connection. */
const LAST_MOMENT = 320_000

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

/** One connection to the interpretation service. */
export class InterpretationConnection {
  readonly #options: ConnectionOptions
  readonly #socket: Socket
  /** Sound that would be lost with the line, oldest first, and how many bytes had been sent with it. */
  readonly #unheard: Map<Uint8Array, number>
  #sent = 0
  /** Bytes that the network had not taken yet when it was last looked at. */
  #underway = 0
  #openedAt = Number.POSITIVE_INFINITY
  #lastTaken = 0
  #lastReply = 0
  #isRefused = false
  /** "closing": the closing frame has left. */
  #phase: 'serving' | 'ending' | 'closing' = 'serving'
  #end: ConnectionEnd | undefined

  /** Raises an error for an invalid address. */
  constructor(options: ConnectionOptions) {
    this.#options = options
    this.#unheard = new Map(options.sound.map(pcm => [pcm, Number.POSITIVE_INFINITY]))
    const events = {
      onOpen: () => {
        this.#openedAt = performance.now()
        for (const pcm of this.unheard) this.#transmit(pcm)
        options.onOpen()
      },
      onMessage: (bytes: Uint8Array<ArrayBuffer>) => this.#receive(bytes),
      onLost: (cause: LostConnection) => this.#lose(cause),
    }
    this.#socket = openSocket(options.url, events, CONNECT_LIMIT)
  }

  /** Sound for which the service has no words yet, oldest first. */
  get unheard() {
    return [...this.#unheard.keys()]
  }

  get hasServed() {
    return performance.now() - this.#openedAt > SHORTEST_CONNECTION
  }

  /** The service has got sound, or is about to. */
  get hasSound() {
    return this.#sent > 0 || this.#unheard.size > 0
  }

  send(pcm: Uint8Array) {
    this.#unheard.set(pcm, Number.POSITIVE_INFINITY)
    if (!this.#socket.isOpen) return
    this.#transmit(pcm)
    this.#forget(MOST_REPEATED)
  }

  /** Sends the last frames when all sound has left; settles when the service has them, or never will. */
  async end(lastSession: boolean): Promise<ConnectionEnd> {
    this.#phase = 'ending'
    await until(() => {
      this.#checkLine()
      return this.#end !== undefined || this.#underway === 0
    })
    if (this.#sent > 0 && !this.#end) {
      this.#socket.send(
        this.#options.buildFrame({ type: 'data', lastFrame: true }, new Uint8Array()),
      )
      log('INFO', 'Sent last audio frame', { lastSession })
      await wait(FINAL_FRAME_PAUSE)
      this.#checkLine()
    }
    if (!this.#end) {
      this.#socket.send(this.#options.buildFrame({ type: 'close', lastSession }))
      this.#phase = 'closing'
      this.#lastReply = performance.now()
      const isSilent = () => performance.now() - this.#lastReply > LAST_WORDS_PAUSE
      await until(() => this.#end !== undefined || isSilent(), LAST_WORDS_LIMIT)
    }
    return this.#end ?? ((await this.#socket.close()) ? this.#answer : 'lost')
  }

  /** From here on its owner hears nothing of it. */
  letGo() {
    this.#socket.letGo()
  }

  get #answer() {
    return this.#isRefused ? 'refused' : 'taken'
  }

  #transmit(pcm: Uint8Array) {
    this.#checkLine()
    const frame = this.#options.buildFrame({ type: 'data' }, pcm)
    this.#socket.send(frame)
    this.#underway = this.#socket.unsent
    this.#sent += frame.length
    this.#unheard.set(pcm, this.#sent)
  }

  /** Gives up a line that takes nothing more, such as one that the service is just closing. */
  #checkLine() {
    const { isOpen, unsent } = this.#socket
    if (unsent === 0 || unsent < this.#underway) this.#lastTaken = performance.now()
    this.#underway = unsent
    if (isOpen && performance.now() - this.#lastTaken <= STALL_LIMIT) return
    this.letGo()
    this.#lose(new LostConnection('The network takes no more sound'))
  }

  /** Keeps the newest frames' sound: so many bytes, and all that the network has not taken yet. */
  #forget(allBut: number) {
    const heard = this.#sent - Math.max(allBut, this.#underway)
    for (const [pcm, sent] of this.#unheard) if (sent <= heard) this.#unheard.delete(pcm)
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
      // Other replies come whether it has heard anything or not.
      if (header.t === 'iat' || header.t === 'its') this.#forget(0)
    } catch (error) {
      log('ERROR', 'Failed to decode frame', { error: messageOf(error) })
    }
  }

  #lose(cause: LostConnection) {
    // A service that ends in order has heard what it got, though it was silence.
    if (this.hasServed && isInOrder(cause.code)) this.#forget(LAST_MOMENT)
    if (this.#phase === 'serving') return this.#options.onLost(cause)
    this.#end ??= this.#phase === 'closing' && isInOrder(cause.code) ? this.#answer : 'lost'
  }
}
