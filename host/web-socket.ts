/*
 * Gives a `ws` socket the shape of Electron's main-process WebSocket. The constructor sorts out
 * the options, connects, and passes the four events of the inner socket to `#tell`, which calls
 * the matching `on…` handler and then the listeners. State such as `readyState` or
 * `bufferedAmount` is read from the inner socket each time, so there is no copy to keep in step.
 */
import type { WebSocket as ElectronWebSocket, WebSocketOptions } from 'electron'
import { type ClientOptions, type RawData, WebSocket } from 'ws'

type Listener<Kind extends Event> = ((event: Kind) => void) | null
type BinaryType = ElectronWebSocket['binaryType']

/** Missing in Node until version 23. */
class CloseEvent extends Event {
  constructor(
    readonly code: number,
    readonly reason: string,
  ) {
    super('close')
  }

  /**
   * 1006 is the code reported when a connection ends without a close frame.
   */
  get wasClean() {
    return this.code !== 1006
  }
}

/** Electron's socket of the main process: that of a page, with an origin and headers of its choice. */
export class HostWebSocket extends EventTarget {
  static readonly CONNECTING = WebSocket.CONNECTING
  static readonly OPEN = WebSocket.OPEN
  static readonly CLOSING = WebSocket.CLOSING
  static readonly CLOSED = WebSocket.CLOSED

  onopen: Listener<Event> = null
  onmessage: Listener<MessageEvent> = null
  onerror: Listener<Event> = null
  onclose: Listener<CloseEvent> = null
  binaryType: BinaryType = 'nodebuffer'
  readonly #socket: WebSocket

  constructor(url: string, choice: string | string[] | WebSocketOptions = {}) {
    super()
    const isList = typeof choice === 'string' || Array.isArray(choice)
    const { headers, origin, protocols, ...others } = isList ? { protocols: choice } : choice
    // Whatever remains in `others` has no counterpart here; the first such option throws instead
    // of being silently ignored.
    const [unknown] = Object.keys(others)
    if (unknown) throw new Error(`not offered by the host layer: WebSocket with ${unknown}`)
    this.#socket = connect(url, protocols, { headers, origin: origin ?? originOf(url) })
    this.#socket.on('open', () => this.#tell(new Event('open')))
    this.#socket.on('message', (data: RawData, isBinary: boolean) =>
      this.#tell(new MessageEvent('message', { data: this.#represent(data as Buffer, isBinary) })),
    )
    // As in a browser, the event doesn't say what went wrong.
    this.#socket.on('error', () => this.#tell(new Event('error')))
    this.#socket.on('close', (code, reason) => this.#tell(new CloseEvent(code, String(reason))))
  }

  send(data: string | ArrayBufferLike | ArrayBufferView | Blob) {
    if (this.readyState === HostWebSocket.CONNECTING) {
      throw new DOMException('Still in CONNECTING state.', 'InvalidStateError')
    }
    if (data instanceof Blob) throw new Error('not offered by the host layer: sending a Blob')
    // What follows a close only counts as unsent.
    this.#socket.send(data as Buffer, () => {})
  }

  close(code?: number, reason?: string) {
    // Of the standard codes only 1000 is open to callers: 1001 throws, 3000 and 4999 pass. Without
    // a code the check is skipped.
    if (code !== undefined && code !== 1000 && (code < 3000 || code > 4999)) {
      throw new DOMException(`The code must be 1000 or 3000 to 4999: ${code}`, 'InvalidAccessError')
    }
    this.#socket.close(code, reason)
  }

  get bufferedAmount() {
    return this.#socket.bufferedAmount
  }

  get extensions() {
    return this.#socket.extensions
  }

  get protocol() {
    return this.#socket.protocol
  }

  get readyState(): number {
    return this.#socket.readyState
  }

  get url() {
    return this.#socket.url
  }

  #represent(data: Buffer, isBinary: boolean) {
    if (!isBinary) return String(data)
    if (this.binaryType === 'nodebuffer') return data
    // A Node Buffer can be a view into a larger shared pool, so the bytes are copied to get an
    // ArrayBuffer of just this message.
    const bytes = Uint8Array.from(data)
    return this.binaryType === 'arraybuffer' ? bytes.buffer : new Blob([bytes])
  }

  #tell(event: Event) {
    const handler = this[`on${event.type}` as 'onopen']
    // Listeners get the event even if the handler throws; its error goes on afterwards.
    try {
      handler?.call(this, event)
    } finally {
      this.dispatchEvent(event)
    }
  }
}

// Checked by the compiler alone: it fails once the class no longer fits Electron's type.
true satisfies HostWebSocket extends ElectronWebSocket ? true : never

function connect(url: string, protocols: string | string[] | undefined, options: ClientOptions) {
  try {
    return new WebSocket(url, protocols, options)
  } catch (error) {
    throw new DOMException((error as Error).message, 'SyntaxError')
  }
}

/**
 * Replacing the first two letters turns `wss:` into `https:` and `ws:` into `http:`. An unreadable
 * URL gives undefined, which leaves the complaint to `connect`.
 */
const originOf = (url: string) =>
  URL.canParse(url) ? new URL(url.replace(/^ws/, 'http')).origin : undefined
