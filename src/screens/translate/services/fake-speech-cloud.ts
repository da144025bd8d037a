/*
 * Replaces the global WebSocket with one in memory, so that a test can play the speech cloud.
 * Sockets register in a shared list, from which service() picks its own by address, to read what
 * was sent and to answer through the newest. installFakeSpeechCloud() has to run before the first
 * connection; it also empties the list and makes the cloud reachable again.
 */
import { vi } from 'vitest'
import { aiPlatformConfig } from '@/common/speech-cloud-config'
import { decodeFrame, encodeFrame, type ServiceEnvelope } from '@/common/speech-cloud-frame'

type Param = Record<string, unknown> & { source?: string[]; target?: string }
export type SentRequest = ServiceEnvelope<Param>

/** A WebSocket whose other end is the test. */
class FakeSocket {
  static readonly CONNECTING = 0
  static readonly OPEN = 1
  static readonly CLOSED = 3
  readyState = FakeSocket.CONNECTING
  onopen?: () => void
  onmessage?: (event: { data: ArrayBuffer }) => void
  onclose?: () => void
  sent: SentRequest[] = []

  constructor(readonly url: string) {
    sockets.push(this)
    // Opening waits for a microtask, because the creator can set onopen only once the constructor
    // has returned. An unreachable socket stays in CONNECTING.
    if (isReachable) queueMicrotask(() => this.open())
  }

  open() {
    // A socket that was closed before its microtask ran stays closed.
    if (this.readyState !== FakeSocket.CONNECTING) return
    this.readyState = FakeSocket.OPEN
    this.onopen?.()
  }

  send(message: string | Uint8Array<ArrayBuffer>) {
    const request = typeof message === 'string' ? JSON.parse(message) : decodeFrame(message).header
    this.sent.push(request as unknown as SentRequest)
  }

  close() {
    if (this.readyState === FakeSocket.CLOSED) return
    this.readyState = FakeSocket.CLOSED
    this.onclose?.()
  }
}

let sockets: FakeSocket[] = []
let isReachable = true

export function installFakeSpeechCloud() {
  sockets = []
  isReachable = true
  vi.stubGlobal('WebSocket', FakeSocket)
}

export function setReachable(reachable: boolean) {
  isReachable = reachable
}

/** What reached one service, and its side of the conversation. */
export function service(key: 'textTrans' | 'langDetect' | 'tts' | 'aiAssist') {
  // Looked up at each call, so a handle taken before the connection exists finds it later.
  const own = () => sockets.filter(({ url }) => url.startsWith(`${aiPlatformConfig[key]}?ts=`))
  const requests = () => own().flatMap(socket => socket.sent)
  const last = () => requests().at(-1) as SentRequest
  return {
    requests,
    last,
    connections: () => own().length,
    /** Answers the last request, or an older one by its `cid`. */
    reply(header: Record<string, unknown>, payload?: Uint8Array) {
      // The given header comes last and can override the cid and the success code.
      const frame = encodeFrame({ cid: last()?.cid, c: '000000', d: 'Success', ...header }, payload)
      own().at(-1)?.onmessage?.({ data: frame.buffer })
    },
    /** Sends what is no frame. */
    babble: () =>
      own()
        .at(-1)
        ?.onmessage?.({ data: new ArrayBuffer(3) }),
    drop: () => own().at(-1)?.close(),
  }
}
