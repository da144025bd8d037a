/**
 * Carries one recording to the interpretation service, over as many connections as it takes, and
 * turns the replies into paragraphs. All connections continue the same record. Sound that arrives
 * while a connection is being made waits for it.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { type RawData, WebSocket } from 'ws'
import { messageOf } from '@/common/error-message'
import { decodeFrame, type FrameHeader } from '@/common/speech-cloud-frame'
import type { ParagraphSnapshot, RecorderError, ServiceAuth } from '../bridge/contract'
import {
  type FrameKind,
  interpretationFrame,
  readInterpretationReply,
} from './interpretation-frame'
import { ParagraphSegmenter } from './paragraph-segmenter'
import { createNewLogFile, log } from './socket-log'

/** "paused" and "closed" have no connection; "closed" is final. */
export type RealtimeClientStatus =
  'idle' | 'connecting' | 'open' | 'reconnecting' | 'paused' | 'closed'

export interface RealtimeClientOptions {
  wsUrl: string
  /** Read for every frame, so that a change takes effect at once. */
  getSourceLang(): string
  getTargetLang(): string
  getAuth(): ServiceAuth
  autoDirection?: boolean
  recordTitle?: string
  onParagraphsUpdate(snapshot: ParagraphSnapshot): void
  /** Called once, when the service has named the record. */
  onRecordIdAssigned?(recordId: string): void
  onError(error: RecorderError): void
}

const MOST_RECONNECTS = 3
const LONGEST_RECONNECT_DELAY = 10_000
/** How long a connection may take to open before it counts as failed. */
const CONNECT_LIMIT = 10_000
/** How long a resume waits for its connection, and the end of a recording also for the service's word. */
const RESUME_LIMIT = 5000
/** A connection that has taken no sound for so long is dead, though nobody has closed it. */
const STALL_LIMIT = 10_000
/** A connection that is cut sooner has served nobody: it counts as failed. */
const SHORTEST_CONNECTION = 3000
/** The service gets this long to take a final frame before the next step. */
const FINAL_FRAME_PAUSE = 100

export class RealtimeWsClient {
  #status: RealtimeClientStatus = 'idle'
  #socket: WebSocket | undefined
  #recordId = ''
  #cid = ''
  /** The service has replied, if only to refuse. */
  #isAnswered = false
  #reconnectAttempts = 0
  #openedAt = Number.POSITIVE_INFINITY
  #reconnectTimer: NodeJS.Timeout | undefined
  #options!: RealtimeClientOptions
  readonly #segmenter = new ParagraphSegmenter()
  /** Sound that waits for the next connection. */
  #unsent: Uint8Array[] = []
  /** Sound that the network has not taken yet, oldest first: a lost connection leaves it to the next. */
  #leaving: Uint8Array[] = []
  #lastTaken = 0
  /** The last frames of this connection are on their way: nothing may follow them. */
  #isEnding = false

  initialize(options: RealtimeClientOptions) {
    this.#options = options
  }

  getStatus() {
    return this.#status
  }

  /** Begins to connect. Raises an error when the socket can't even be created. */
  async start() {
    if (this.#status !== 'idle' && this.#status !== 'paused')
      throw new Error(`Cannot start from status: ${this.#status}`)
    createNewLogFile()
    this.#cid = randomUUID()
    this.#reconnectAttempts = 0
    this.#connect()
  }

  sendAudio(pcm: Uint8Array) {
    if (['idle', 'paused', 'closed'].includes(this.#status)) return
    const sound = Uint8Array.from(pcm)
    if (this.#canSend && !this.#isEnding) this.#sendSound(sound)
    else this.#unsent.push(sound)
  }

  /** Ends the connection and keeps the record open. Does nothing without an open connection. */
  async pause() {
    if (this.#status !== 'open') return
    await this.#endConnection(false)
    if (this.getStatus() === 'closed') return
    this.#letGo()
    this.#clearReconnect()
    this.#status = 'paused'
    log('INFO', 'Paused recording', this.#names)
  }

  /** Settles when the record goes on. After a failure the client goes on trying by itself. */
  async resume() {
    if (this.#status !== 'paused') throw new Error(`Cannot resume from status: ${this.#status}`)
    log('INFO', 'Resuming recording', this.#names)
    this.#reconnectAttempts = 0
    try {
      this.#connect()
      await this.#waitForConnection()
    } catch (error) {
      log('ERROR', 'Failed to resume', { error: messageOf(error) })
      throw error
    }
    log('INFO', 'Resumed recording', this.#names)
  }

  /** "user-end" completes the record, or reports that it could not; any other reason just leaves. */
  async stop(reason: string) {
    this.#clearReconnect()
    try {
      if (reason === 'user-end') await this.#completeRecord()
      log('INFO', 'Stopped recording', { reason, ...this.#names })
    } catch (error) {
      const message = messageOf(error)
      log('ERROR', 'Failed to stop gracefully', { error: message })
      this.#options.onError({ code: 'NETWORK_ERROR', message })
    }
    this.#clearReconnect()
    this.#letGo()
    this.#status = 'closed'
    this.#recordId = ''
    this.#unsent = []
    this.#segmenter.reset()
  }

  /** Ends the current paragraph; the next reply shows it. */
  forceSegmentation() {
    this.#segmenter.forceSegmentation()
  }

  get #names() {
    return { cid: this.#cid, recordId: this.#recordId }
  }

  get #canSend() {
    return this.#status === 'open' && this.#socket?.readyState === WebSocket.OPEN
  }

  async #completeRecord() {
    // Nothing has been said that the service would have to keep.
    if (this.#status !== 'open' && !this.#recordId && this.#unsent.length === 0) return
    switch (this.#status) {
      case 'open':
        log('INFO', 'Stopping from recording state', this.#names)
        await this.#endRecord()
        break
      case 'paused':
        log('INFO', 'Stopping from paused state, reconnecting to send lastSession', this.#names)
        await this.resume()
        if (!(await this.#sendFinal({ type: 'close', lastSession: true })))
          throw new Error('Connection lost')
        break
      case 'connecting':
      case 'reconnecting':
        log('INFO', 'Stopping from connecting state', { cid: this.#cid, status: this.#status })
        await this.#reachService()
        await this.#endRecord()
    }
    // Who takes all the sound and never says a word has not kept it.
    await waitUntil(() => this.#isAnswered, 'No answer')
  }

  /** An end that is cut off before the service has it is told on another connection. */
  async #endRecord() {
    if (await this.#endConnection(true)) return
    await this.#reachService()
    if (!(await this.#endConnection(true))) throw new Error('Connection lost')
  }

  async #reachService() {
    if (this.#status === 'reconnecting') this.#connect()
    await this.#waitForConnection()
  }

  /** Answers whether the closing frame has left. */
  async #endConnection(lastSession: boolean) {
    this.#isEnding = true
    try {
      await this.#sendFinal({ type: 'data', lastFrame: true })
      log('INFO', 'Sent last audio frame', { lastSession })
      return await this.#sendFinal({ type: 'close', lastSession })
    } finally {
      this.#isEnding = false
    }
  }

  async #sendFinal(kind: FrameKind) {
    if (!this.#canSend) return false
    this.#send(kind, kind.type === 'data' ? new Uint8Array() : undefined)
    await wait(FINAL_FRAME_PAUSE)
    return true
  }

  #sendSound(pcm: Uint8Array) {
    const leaving = this.#leaving
    if (leaving.length === 0) this.#lastTaken = Date.now()
    else if (Date.now() - this.#lastTaken > STALL_LIMIT) this.#socket?.terminate()
    leaving.push(pcm)
    this.#send({ type: 'data' }, pcm, error => {
      if (error) return
      leaving.shift()
      this.#lastTaken = Date.now()
    })
  }

  #send(kind: FrameKind, pcm?: Uint8Array, onTaken?: (error?: Error) => void) {
    const options = this.#options
    const content = {
      cid: this.#cid,
      sourceLang: options.getSourceLang(),
      targetLang: options.getTargetLang(),
      auth: options.getAuth(),
      autoDirection: options.autoDirection ?? false,
      recordId: this.#recordId,
      recordTitle: options.recordTitle,
    }
    this.#socket?.send(interpretationFrame(content, kind, pcm), onTaken)
  }

  #connect() {
    this.#clearReconnect()
    this.#letGo()
    this.#status = 'connecting'
    const { wsUrl, getSourceLang, getTargetLang } = this.#options
    const cid = this.#cid
    log('INFO', 'Connecting to WebSocket', {
      url: wsUrl,
      cid,
      sourceLang: getSourceLang(),
      targetLang: getTargetLang(),
    })
    const socket = new WebSocket(wsUrl, { handshakeTimeout: CONNECT_LIMIT })
    this.#socket = socket
    socket.on('open', () => {
      this.#status = 'open'
      this.#openedAt = Date.now()
      log('INFO', 'WebSocket connected', { url: wsUrl, readyState: socket.readyState, cid })
      const waiting = this.#unsent
      this.#unsent = []
      for (const pcm of waiting) this.#sendSound(pcm)
    })
    socket.on('message', data => this.#receive(data))
    socket.on('error', (error: NodeJS.ErrnoException) => {
      log('ERROR', 'WebSocket error', { message: error.message, code: error.code, cid })
      this.#loseConnection()
    })
    socket.on('close', () => {
      log('INFO', 'WebSocket closed', { status: this.#status, cid })
      this.#loseConnection()
    })
  }

  /** From here on nothing of the socket reaches the client, not even a late error. */
  #letGo() {
    const socket = this.#socket
    this.#socket = undefined
    this.#leaving = []
    if (!socket) return
    socket.removeAllListeners()
    socket.on('error', () => {})
    if (socket.readyState === WebSocket.CONNECTING) socket.terminate()
    else socket.close()
  }

  #loseConnection() {
    if (this.#status === 'closed') return
    this.#unsent.unshift(...this.#leaving)
    this.#letGo()
    if (Date.now() - this.#openedAt > SHORTEST_CONNECTION) this.#reconnectAttempts = 0
    this.#openedAt = Number.POSITIVE_INFINITY
    this.#reconnectAttempts += 1
    if (this.#reconnectAttempts > MOST_RECONNECTS) {
      const message = `Failed to reconnect after ${MOST_RECONNECTS} attempts`
      this.#options.onError({ code: 'NETWORK_ERROR', message })
      this.#status = 'paused'
      return
    }
    this.#status = 'reconnecting'
    const delay = Math.min(1000 * 2 ** (this.#reconnectAttempts - 1), LONGEST_RECONNECT_DELAY)
    this.#reconnectTimer = setTimeout(() => {
      if (this.#status !== 'reconnecting') return
      this.#cid = randomUUID()
      this.#connect()
    }, delay)
  }

  #clearReconnect() {
    clearTimeout(this.#reconnectTimer)
  }

  #waitForConnection() {
    return waitUntil(() => this.#status === 'open', 'Connection timeout')
  }

  #receive(data: RawData) {
    try {
      const { header } = decodeFrame(bytesOf(data))
      this.#isAnswered = true
      // Writing to the console takes longer than all the rest: the caption goes first.
      setImmediate(log, 'INFO', 'Received message', header)
      this.#handle(header)
    } catch (error) {
      log('ERROR', 'Failed to decode frame', { error: messageOf(error) })
    }
  }

  #handle(header: FrameHeader) {
    const { onError, onRecordIdAssigned, onParagraphsUpdate, ...options } = this.#options
    const reply = readInterpretationReply(header)
    if (reply.errorCode) {
      const message = `Recognition error: ${reply.errorCode}`
      return onError({ code: 'RECOGNITION_ERROR', message })
    }
    if (reply.recordId && !this.#recordId) {
      this.#recordId = reply.recordId
      onRecordIdAssigned?.(reply.recordId)
    }
    const { text, isFinal, segmentStart, begin, end } = reply
    if (reply.kind === 'iat')
      this.#segmenter.ingestIat(text, isFinal, segmentStart, begin, end, options.getSourceLang())
    if (reply.kind === 'its')
      this.#segmenter.ingestIts(text, isFinal, segmentStart, begin, end, options.getTargetLang())
    onParagraphsUpdate(this.#segmenter.snapshot())
  }
}

async function waitUntil(isMet: () => boolean, failure: string) {
  const end = Date.now() + RESUME_LIMIT
  while (!isMet()) {
    if (Date.now() > end) throw new Error(failure)
    await wait(100)
  }
}

function bytesOf(data: RawData) {
  const bytes = Array.isArray(data) ? Buffer.concat(data) : data
  return bytes instanceof ArrayBuffer ? bytes : Uint8Array.from(bytes)
}
