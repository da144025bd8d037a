import { decodeFrame, type PlatformFrame } from '@/common/platform-frame'
import { showNetworkError } from './network-error'

const CONNECT_TIMEOUT = 5000

export interface PlatformSocketOptions {
  /** A key of `aiPlatformConfig`'s addresses, without a query. */
  address: string
  onFrame: (frame: PlatformFrame) => void
  /** The connection is gone, or was never made. */
  onClose: () => void
  /** No connection was made in time for the waiting request, which is dropped; the user has been told. */
  onConnectTimeout: () => void
}

/**
 * A page's connection to one of the platform's services: opened by the first request, kept for the
 * next ones, opened anew by the first request after its end.
 */
export class PlatformSocket {
  private socket: WebSocket | undefined
  private waiting: (() => void) | undefined
  private connectTimer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly options: PlatformSocketOptions) {}

  /** Runs the request once the socket is open, which may be at once. A newer request replaces one that waits. */
  whenOpen(request: () => void) {
    if (this.socket?.readyState === WebSocket.OPEN) return request()
    this.waiting = request
    if (this.socket?.readyState !== WebSocket.CONNECTING) this.connect()
  }

  /** Connects ahead of a request that is still being made. */
  prepare() {
    if (!this.socket) this.connect()
  }

  /** Only inside `whenOpen`. */
  send(message: object) {
    this.socket?.send(JSON.stringify(message))
  }

  /** Drops the request that waits for the connection. */
  forgetRequest() {
    this.waiting = undefined
  }

  close() {
    clearTimeout(this.connectTimer)
    this.waiting = undefined
    const socket = this.socket
    this.socket = undefined
    socket?.close()
  }

  private connect() {
    clearTimeout(this.connectTimer)
    const socket = new WebSocket(`${this.options.address}?ts=${Date.now()}`)
    socket.binaryType = 'arraybuffer'
    this.socket = socket
    this.connectTimer = setTimeout(() => this.giveUp(), CONNECT_TIMEOUT)

    // A socket that has been replaced or closed has nothing more to say.
    const whileHeld =
      <E>(listener: (event: E) => void) =>
      (event: E) => {
        if (this.socket === socket) listener(event)
      }
    socket.onopen = whileHeld(() => {
      clearTimeout(this.connectTimer)
      const request = this.waiting
      this.waiting = undefined
      request?.()
    })
    socket.onmessage = whileHeld(({ data }: MessageEvent) => this.receive(data))
    socket.onclose = whileHeld(() => {
      this.socket = undefined
      this.options.onClose()
    })
  }

  private giveUp() {
    const someoneWaits = this.waiting !== undefined
    this.close()
    if (!someoneWaits) return
    showNetworkError()
    this.options.onConnectTimeout()
  }

  private receive(data: unknown) {
    let frame: PlatformFrame
    try {
      if (!(data instanceof ArrayBuffer)) throw new Error('Not a binary message')
      frame = decodeFrame(data)
    } catch (error) {
      console.warn('Unreadable platform reply dropped:', error)
      return
    }
    this.options.onFrame(frame)
  }
}
