import { aiPlatformConfig } from '@/common/speech-cloud-config'
import { decodeFrame, encodeFrame, type LengthPrefixedFrame } from '@/common/speech-cloud-frame'

const CONNECT_TIMEOUT = 5000
const SILENCE_LIMIT = 8000
/** The network may drop a connection that is quiet for longer, and tell nobody. */
const LONGEST_QUIET = 60_000

export interface SpeechCloudSocketOptions {
  service: 'textTrans' | 'langDetect' | 'tts' | 'aiAssist'
  /** Requests go as binary frames; most services take plain text. */
  framed?: boolean
  /** Milliseconds that the service may take for each frame of its reply. */
  silenceLimit?: number
  onFrame: (frame: LengthPrefixedFrame) => void
  /** A message came that is no frame; without this it is only logged. */
  onUnreadable?: () => void
  /** No connection could be made for the waiting request, which is dropped: it took too long, or was refused. */
  onUnreachable: (isSlow: boolean) => void
  /** The connection was lost before the reply was complete. `onSilence` follows in its time. */
  onInterrupted: () => void
  /** The reply has stopped, or never begun. */
  onSilence: () => void
}

/**
 * A page's connection to one of the speech cloud's services: opened by the first request, kept for the
 * next ones, opened anew by the first request after its end.
 */
export class SpeechCloudSocket {
  private socket: WebSocket | undefined
  private waiting: (() => void) | undefined
  private connectTimer: ReturnType<typeof setTimeout> | undefined
  private silenceTimer: ReturnType<typeof setTimeout> | undefined
  private lastHeard = 0

  constructor(private readonly options: SpeechCloudSocketOptions) {}

  /** Connects ahead of a request that is still being made. */
  prepare() {
    if (Date.now() - this.lastHeard > LONGEST_QUIET) this.disconnect()
    if (!this.socket) this.connect()
  }

  /** Sends once the socket is open, which may be at once. A newer request replaces one that waits. */
  request(message: object, onSent?: () => void) {
    this.waiting = () => {
      this.socket?.send(this.options.framed ? encodeFrame(message) : JSON.stringify(message))
      this.awaitReply()
      onSent?.()
    }
    if (this.socket?.readyState === WebSocket.OPEN) this.sendWaiting()
    else if (this.socket?.readyState !== WebSocket.CONNECTING) this.connect()
  }

  /** Gives the service time for the next frame of its reply. */
  awaitReply() {
    clearTimeout(this.silenceTimer)
    this.silenceTimer = setTimeout(() => {
      // A connection that the network has lost may look open for minutes.
      this.close()
      this.options.onSilence()
    }, this.options.silenceLimit ?? SILENCE_LIMIT)
  }

  /** The reply is complete, or no longer wanted. */
  forgetRequest() {
    this.waiting = undefined
    clearTimeout(this.silenceTimer)
    this.silenceTimer = undefined
  }

  close() {
    this.forgetRequest()
    this.disconnect()
  }

  private disconnect() {
    clearTimeout(this.connectTimer)
    const socket = this.socket
    this.socket = undefined
    socket?.close(1000)
  }

  private connect() {
    clearTimeout(this.connectTimer)
    let socket: WebSocket
    try {
      socket = new WebSocket(`${aiPlatformConfig[this.options.service]}?ts=${Date.now()}`)
    } catch (error) {
      // A deployment may lack the address of one service; the others go on.
      console.error(error)
      return this.giveUp(false)
    }
    socket.binaryType = 'arraybuffer'
    this.socket = socket
    this.lastHeard = Date.now()
    this.connectTimer = setTimeout(() => this.giveUp(true), CONNECT_TIMEOUT)

    // A socket that has been replaced or closed has nothing more to say.
    const whileHeld =
      <E>(listener: (event: E) => void) =>
      (event: E) => {
        if (this.socket === socket) listener(event)
      }
    socket.onopen = whileHeld(() => {
      clearTimeout(this.connectTimer)
      this.sendWaiting()
    })
    socket.onmessage = whileHeld(({ data }: MessageEvent) => this.receive(data))
    socket.onclose = whileHeld(() => {
      clearTimeout(this.connectTimer)
      this.socket = undefined
      if (this.waiting) this.giveUp(false)
      else if (this.silenceTimer !== undefined) this.options.onInterrupted()
    })
  }

  private sendWaiting() {
    const send = this.waiting
    this.waiting = undefined
    send?.()
  }

  private giveUp(isSlow: boolean) {
    // A request that is still being made connects anew.
    if (!this.waiting) return this.disconnect()
    this.close()
    this.options.onUnreachable(isSlow)
  }

  private receive(data: unknown) {
    this.lastHeard = Date.now()
    let frame: LengthPrefixedFrame
    try {
      if (!(data instanceof ArrayBuffer)) throw new Error('Not a binary message')
      frame = decodeFrame(data)
    } catch (error) {
      console.warn('Unreadable reply dropped:', error)
      this.options.onUnreadable?.()
      return
    }
    this.options.onFrame(frame)
  }
}
