/** The shell's sockets. */
import { net, type WebSocket } from 'electron'

/** Why a connection is gone. */
export class LostConnection extends Error {
  constructor(
    message: string,
    /** What the other side closed it with; absent when it never answered. */
    readonly code?: number,
    readonly reason = '',
  ) {
    super(message)
  }
}

export interface SocketEvents {
  onOpen(): void
  onMessage(bytes: Uint8Array<ArrayBuffer>): void
  /** The connection failed or was closed by the other side; nothing follows. */
  onLost(cause: LostConnection): void
}

export interface Socket {
  readonly isOpen: boolean
  /** How many bytes the network has not taken yet. */
  readonly unsent: number
  /** Only an open connection takes anything. */
  send(message: string | Uint8Array<ArrayBuffer>): void
  /** Closes it. From here on its owner hears nothing of it. */
  letGo(): void
  /** The same; answers whether the other side has confirmed it, and so has everything that was sent. */
  close(): Promise<boolean>
}

/** Whether the other side has closed a connection because all was done; other codes tell of a failure. */
export const isInOrder = (code?: number) => code === 1000 || code === 1005

/** How long a live line may take to confirm that it is closed. */
const CLOSE_LIMIT = 8000

/**
 * Connects through the browser's own network, which knows the system's proxy and its certificates. A
 * connection that isn't open after `openLimit` ms is lost. Raises an error for an invalid address.
 */
export function openSocket(url: string, events: SocketEvents, openLimit?: number): Socket {
  const socket: WebSocket = new net.WebSocket(url)
  socket.binaryType = 'arraybuffer'
  const giveUp = () => lose(new LostConnection('The connection took too long to open'))
  const limit = openLimit === undefined ? undefined : setTimeout(giveUp, openLimit)

  function letGo() {
    clearTimeout(limit)
    socket.onopen = null
    socket.onmessage = null
    socket.onclose = null
    socket.close()
  }
  function lose(cause: LostConnection) {
    letGo()
    events.onLost(cause)
  }

  socket.onopen = () => {
    clearTimeout(limit)
    events.onOpen()
  }
  socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) =>
    events.onMessage(
      typeof data === 'string' ? new TextEncoder().encode(data) : new Uint8Array(data),
    )
  // Follows every error, which itself says nothing.
  socket.onclose = ({ code, reason }: { code: number; reason: string }) => {
    const message = `The connection was closed (${code}) ${reason}`.trimEnd()
    lose(new LostConnection(message, code, reason))
  }

  return {
    get isOpen() {
      return socket.readyState === net.WebSocket.OPEN
    },
    get unsent() {
      return socket.bufferedAmount
    },
    send(message) {
      if (this.isOpen) socket.send(message)
    },
    letGo,
    close() {
      letGo()
      return new Promise(resolve => {
        socket.onclose = ({ code }: { code: number }) => resolve(isInOrder(code))
        setTimeout(resolve, CLOSE_LIMIT, false)
      })
    },
  }
}

export type OpenSocket = typeof openSocket
