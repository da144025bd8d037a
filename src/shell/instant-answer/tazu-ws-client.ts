/**
 * One connection to the answer service: carries the computer's sound there and its events back. It
 * never connects again by itself; a lost connection is reported, and the next resume makes a new client.
 */
import { messageOf } from '@/common/error-message'
import type { TazuError, TazuLanguage } from '../bridge/contract'
import { isInOrder, type LostConnection, openSocket, type Socket } from '../socket'
import { until } from '../waiting'
import { tazuLog } from './answer-log'
import { describeEvent, readServerEvent, type TazuServerEvent } from './server-event'

const SPEAKER_SYSTEM = 0
const HEAD_BYTES = 5
/** 80 ms of sound. */
const FRAME_PAYLOAD_BYTES = 2560
const PING_INTERVAL = 20_000
const CONNECT_LIMIT = 10_000
/** A line that has taken nothing for so long at the end is given up. */
const STALL_LIMIT = 8000
/** The service may have a word on the end. */
const LAST_WORD_LIMIT = 200

type TazuControlMessage =
  | { type: 'ping'; ts: number }
  | { type: 'end' }
  | { type: 'cancel_answer'; qaId: string; reason: string }
  | { type: 'set_answer_language'; language: TazuLanguage }

export interface TazuWsClientOptions {
  wsUrl: string
  onOpen(): void
  onEvent(event: TazuServerEvent): void
  onError(error: TazuError): void
}

/** The connection was closed by its own client before it had opened: nobody has to hear of it. */
export class ConnectCancelled extends Error {}

export class TazuWsClient {
  #socket: Socket | undefined
  #isConnected = false
  #closing: Promise<boolean> | undefined
  #hasEnded = false
  #seq = 0
  #pending: Uint8Array = new Uint8Array()
  #ping: NodeJS.Timeout | undefined
  #sentFrames = 0
  #droppedChunks = 0
  #cancelConnect: (() => void) | undefined

  constructor(private readonly options: TazuWsClientOptions) {}

  getConnectionState() {
    return this.#isConnected
  }

  /** Settles when the connection is open. */
  connect() {
    const { wsUrl } = this.options
    // The query is the session's only credential.
    tazuLog('ws_connect_start', { url: wsUrl.split('?', 1)[0] })
    return new Promise<void>((resolve, reject) => {
      this.#cancelConnect = () => reject(new ConnectCancelled('The connection was given up'))
      try {
        this.#socket = openSocket(
          wsUrl,
          {
            onOpen: () => {
              this.#begin()
              this.options.onOpen()
              resolve()
            },
            onMessage: bytes => this.#receive(bytes),
            onLost: cause => {
              this.#lose(cause)
              reject(new Error(`WebSocket 连接失败: ${cause.message}`))
            },
          },
          CONNECT_LIMIT,
        )
      } catch (error) {
        tazuLog('ws_connect_exception', { message: messageOf(error) })
        reject(error)
      }
    })
  }

  /** Joins what the capture delivers into frames. Sound without an open connection is dropped. */
  sendPcm(pcm: Uint8Array) {
    if (!this.#isConnected || this.#closing || !this.#socket?.isOpen) return this.#drop(pcm)
    if (pcm.length === 0 || pcm.length % 2 !== 0) {
      console.warn('[Tazu] Not a chunk of sound:', pcm.length)
      return
    }
    let sound: Uint8Array = Buffer.concat([this.#pending, pcm])
    for (; sound.length >= FRAME_PAYLOAD_BYTES; sound = sound.subarray(FRAME_PAYLOAD_BYTES))
      this.#sendFrame(sound.subarray(0, FRAME_PAYLOAD_BYTES))
    this.#pending = sound
  }

  /** Answers whether the service is told. */
  cancelAnswer(qaId: string, reason: string) {
    return this.#sendControl({ type: 'cancel_answer', qaId, reason })
  }

  changeLanguage(language: TazuLanguage) {
    this.#sendControl({ type: 'set_answer_language', language })
  }

  /**
   * Says goodbye where there is a connection, and gives what is still on its way the time it needs.
   * Answers whether the service has everything. Never fails.
   */
  close() {
    this.#closing ??= this.#close()
    return this.#closing
  }

  async #close() {
    clearInterval(this.#ping)
    const isSaved = this.#isConnected ? await this.#finish() : this.#hasEnded
    this.#socket?.letGo()
    this.#socket = undefined
    this.#isConnected = false
    this.#cancelConnect?.()
    return isSaved
  }

  /** Sends what is left, and gives a slow line its time as long as it takes anything. */
  async #finish() {
    if (this.#pending.length > 0) this.#sendFrame(this.#pending)
    this.#pending = new Uint8Array()
    // A connection that the service is just closing takes nothing more.
    if (!this.#sendControl({ type: 'end' })) return this.#hasEnded
    const socket = this.#socket!
    const isOver = () => this.#hasEnded || !this.#isConnected
    while (!isOver() && socket.unsent > 0) {
      const left = socket.unsent
      if (!(await until(() => isOver() || socket.unsent < left, STALL_LIMIT))) return false
    }
    await until(isOver, LAST_WORD_LIMIT)
    return isOver() ? this.#hasEnded : socket.close()
  }

  #begin() {
    tazuLog('ws_open')
    this.#isConnected = true
    const ping = () => this.#sendControl({ type: 'ping', ts: Date.now() })
    this.#ping = setInterval(ping, PING_INTERVAL)
  }

  #lose({ message, code, reason }: LostConnection) {
    const wasConnected = this.#isConnected
    tazuLog('ws_close', {
      code,
      reason: reason || message,
      sentFrameCount: this.#sentFrames,
      droppedPcmCount: this.#droppedChunks,
    })
    this.#isConnected = false
    clearInterval(this.#ping)
    // All that the service says to the end may be that it closes the connection.
    if (this.#closing && isInOrder(code)) this.#hasEnded = true
    if (this.#closing || !wasConnected) return
    this.options.onError({ code: 'WS_CLOSED', message: `连接已断开 (code=${code})`, fatal: true })
  }

  #receive(bytes: Uint8Array) {
    const event = readServerEvent(bytes)
    if (!event) return
    tazuLog('ws_message', describeEvent(event))
    if (event.type === 'session_ended') this.#hasEnded = true
    if (event.type === 'error') this.options.onError(event.content)
    else this.options.onEvent(event)
  }

  #drop(pcm: Uint8Array) {
    this.#droppedChunks += 1
    if (!isNthOf(this.#droppedChunks, 50)) return
    tazuLog('pcm_dropped', {
      bytes: pcm.length,
      droppedPcmCount: this.#droppedChunks,
      isConnected: this.#isConnected,
    })
  }

  #sendFrame(pcm: Uint8Array) {
    const frame = new Uint8Array(HEAD_BYTES + pcm.length)
    frame[0] = SPEAKER_SYSTEM
    new DataView(frame.buffer).setUint32(1, this.#seq, true)
    frame.set(pcm, HEAD_BYTES)
    this.#seq = (this.#seq + 1) >>> 0
    if (!this.#send(frame)) return
    this.#sentFrames += 1
    if (!isNthOf(this.#sentFrames, 25)) return
    tazuLog('pcm_sent', {
      bytes: pcm.length,
      sentFrameCount: this.#sentFrames,
      droppedPcmCount: this.#droppedChunks,
    })
  }

  #sendControl(message: TazuControlMessage) {
    if (this.#socket?.isOpen) return this.#send(JSON.stringify(message))
    console.warn('[Tazu] Not connected, so this is not sent:', message.type)
    return false
  }

  #send(message: string | Uint8Array<ArrayBuffer>) {
    try {
      this.#socket?.send(message)
      return true
    } catch (error) {
      const reason = messageOf(error)
      tazuLog('send_failed', { message: reason })
      this.options.onError({ code: 'SEND_FAILED', message: reason })
      return false
    }
  }
}

/** The first and every nth one: enough to follow a session, and little to store. */
const isNthOf = (count: number, n: number) => count === 1 || count % n === 0
