import type { RawData, WebSocket } from 'ws'
import type { Answer, ServiceRequest } from './http'
import { type Order, Orders } from './orders'

/** What happens to a request, or to the opening of a socket, instead of or before the usual answer. */
export interface Steer extends Order {
  /** Milliseconds before anything else happens. */
  delay?: number
  /** Answers with this reply code in place of the service's own work. */
  code?: string
  desc?: string
  data?: unknown
  /** Answers with this HTTP status; a socket is refused with it. */
  status?: number
  /** Ends the connection without an answer: before the work is done, or after it. */
  drop?: 'before' | 'after'
  /** Takes the request, or the socket and its messages, and never answers. */
  silent?: boolean
}

export interface ArrivedSocket {
  path: string
  /** What the client sent: texts as text, binary messages as bytes. */
  messages: (string | Buffer)[]
  /** The close code, once the connection has ended. */
  closed?: number
  /** Cuts the connection. */
  drop(): void
  /** Lets nothing more arrive, as on a line that is dead or slow, until the returned function is called. */
  stall(): () => void
}

/** How tests steer the service and see what reached it. */
export class Control extends Orders<string, Steer> {
  private arrived: ServiceRequest[] = []
  private opened: ArrivedSocket[] = []
  private readonly resetListeners: (() => void)[] = []

  constructor(private readonly record = true) {
    super()
  }

  /** What arrived, oldest first; CORS preflights are left out. */
  requests(path?: string): readonly ServiceRequest[] {
    return path ? this.arrived.filter(request => request.path === path) : this.arrived
  }

  sockets(path?: string): readonly ArrivedSocket[] {
    return path ? this.opened.filter(socket => socket.path === path) : this.opened
  }

  /** Forgets what arrived and every steer that is still waiting. */
  override reset() {
    super.reset()
    this.arrived = []
    this.opened = []
    for (const listener of this.resetListeners) listener()
  }

  /** Used by the areas that keep switches of their own. */
  onReset(listener: () => void) {
    this.resetListeners.push(listener)
  }

  /** Used by the server. */
  recordRequest(request: ServiceRequest) {
    if (this.record) this.arrived.push(request)
  }

  /** Used by the server. */
  recordSocket(socket: WebSocket, path: string) {
    const arrived: ArrivedSocket = {
      path,
      messages: [],
      drop: () => socket.terminate(),
      stall() {
        socket.pause()
        return () => socket.resume()
      },
    }
    if (!this.record) return
    this.opened.push(arrived)
    socket.on('message', (data, binary) => {
      const bytes = asBuffer(data)
      arrived.messages.push(binary ? bytes : bytes.toString('utf8'))
    })
    socket.on('close', code => {
      arrived.closed = code
    })
  }
}

/** The whole answer that a steer orders, if it orders one. */
export function orderedAnswer({ status, code, desc = '', data = null }: Steer): Answer | undefined {
  if (status === undefined && code === undefined) return undefined
  return { status, body: { code: code ?? String(status), desc, data } }
}

export function asBuffer(data: RawData) {
  if (Array.isArray(data)) return Buffer.concat(data)
  return Buffer.isBuffer(data) ? data : Buffer.from(data)
}
