/*
 * Speaks Chromium's debugging protocol over a pair of streams. Connection numbers the commands of
 * its sessions in one sequence and keeps each reply function under its number until the answer
 * comes; messages without a number are events and go to the session they name. A Session adds its
 * id to what it sends and holds the listeners for its target. A command whose target or browser
 * goes is answered with an error, so that its caller doesn't wait for ever.
 */
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Command = keyof Commands
type Params<C extends Command> = Commands[C]['paramsType'] extends [infer P] | [(infer P)?]
  ? P
  : undefined
export type EventName = keyof Events
type EventParams<E extends EventName> = Events[E] extends [infer P] ? P : undefined

/** One message of Chromium's debugging protocol, in either direction. */
export interface WireMessage {
  id?: number
  method?: string
  params?: object
  sessionId?: string
  result?: object
  error?: { code?: number; message: string }
}

type Reply = (message: WireMessage) => void

/**
 * The session is kept so that forget can find the commands of a target that has gone.
 */
interface Waiting {
  reply: Reply
  sessionId: string | undefined
}
type Listener = (params: never) => void

/** A conversation with one target, or with the browser itself. */
export class Session {
  readonly #connection: Connection
  readonly #listeners = new Map<string, Listener[]>()
  readonly id: string | undefined

  constructor(connection: Connection, id?: string) {
    this.#connection = connection
    this.id = id
  }

  send<C extends Command>(method: C, params?: Params<C>): Promise<Commands[C]['returnType']> {
    return new Promise((resolve, reject) => {
      this.#connection.request({ method, params: params as object, sessionId: this.id }, reply => {
        if (reply.error) reject(new Error(`${method}: ${reply.error.message}`))
        else resolve(reply.result as Commands[C]['returnType'])
      })
    })
  }

  /** Sends a command whose failure only means that the page has gone meanwhile. */
  post<C extends Command>(method: C, params?: Params<C>) {
    this.#connection.request({ method, params: params as object, sessionId: this.id }, () => {})
  }

  on<E extends EventName>(event: E, listener: (params: EventParams<E>) => void) {
    const listeners = this.#listeners.get(event)
    if (listeners) listeners.push(listener)
    else this.#listeners.set(event, [listener])
    return this
  }

  dispatch(event: string, params: object | undefined) {
    // Listeners run in the order in which on added them; an event without listeners is dropped.
    for (const listener of this.#listeners.get(event) ?? []) listener(params as never)
  }
}

/** The pipe to the browser process: messages are JSON texts that end with a zero byte. */
export class Connection {
  readonly browser = new Session(this)
  readonly #sessions = new Map<string, Session>()
  readonly #waiting = new Map<number, Waiting>()
  readonly #output: Writable
  #lastId = 0
  /** Sees the events of sessions that others opened over this connection. */
  onForeignEvent: (message: WireMessage) => void = () => {}

  constructor(output: Writable, input: Readable) {
    this.#output = output
    output.on('error', () => this.#fail())
    input.on('close', () => this.#fail())
    // Pieces of a message whose zero byte hasn't come. They are decoded only when joined, as a
    // chunk may end inside a character.
    let pending: Buffer[] = []
    input.on('data', (chunk: Buffer) => {
      let start = 0
      // One chunk may hold several messages or part of one. If {"id":1 comes first, and then }
      // with a zero byte and {"id":2} with another, the first chunk waits and the second yields
      // both messages.
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        pending.push(chunk.subarray(start, end))
        const text =
          pending.length === 1 ? pending[0]!.toString() : Buffer.concat(pending).toString()
        pending = []
        start = end + 1
        this.#receive(JSON.parse(text))
      }
      if (start < chunk.length) pending.push(chunk.subarray(start))
    })
  }

  session(id: string) {
    let session = this.#sessions.get(id)
    if (!session) {
      session = new Session(this, id)
      this.#sessions.set(id, session)
    }
    return session
  }

  /** The browser answers nothing more for a target that has gone. */
  forget(id: string) {
    // Later events with this id count as foreign.
    this.#sessions.delete(id)
    this.#refuse('the page has gone', ({ sessionId }) => sessionId === id)
  }

  request(message: WireMessage, reply: Reply) {
    // Answers at once, before request returns, as nothing could come back.
    if (!this.#output.writable) {
      reply({ error: { message: 'the browser has ended' } })
      return
    }
    const id = ++this.#lastId
    this.#waiting.set(id, { reply, sessionId: message.sessionId })
    // JSON escapes control characters, so the zero byte can't occur inside the text.
    this.#output.write(`${JSON.stringify({ ...message, id })}\0`)
  }

  #receive(message: WireMessage) {
    if (message.id !== undefined) {
      // An answer to a command that forget has refused finds nothing here and is dropped.
      const waiting = this.#waiting.get(message.id)
      this.#waiting.delete(message.id)
      waiting?.reply(message)
      return
    }
    if (!message.method) return
    const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser
    if (session) session.dispatch(message.method, message.params)
    else this.onForeignEvent(message)
  }

  /**
   * Either stream may call this, or both; what was refused once is no longer in the map.
   */
  #fail() {
    this.#refuse('the browser has ended', () => true)
  }

  #refuse(message: string, isLost: (waiting: Waiting) => boolean) {
    for (const [id, waiting] of this.#waiting) {
      if (!isLost(waiting)) continue
      this.#waiting.delete(id)
      waiting.reply({ error: { message } })
    }
  }
}
