/**
 * Sends the sound of one route: at once while the network keeps up, else through a short queue that
 * gives up the oldest. Silence fills the gaps, so that the service never takes the line for dead.
 */
import {
  SILENCE_AUDIO_PACKET,
  WS_PACKET_BYTES,
  WS_PACKET_DURATION_MS,
  WS_PACKET_FRAMES,
} from './opus'

/**
 * Compared with what the connection has accepted but not yet passed on; from this level up, sound
 * waits here instead.
 */
const BUFFER_HIGH_WATER_BYTES = 256 * 1024
/**
 * 2000 / 160 gives 12.5, rounded down to 12 packets, so at most 1920 ms of sound waits.
 */
const MAX_AUDIO_QUEUE_PACKETS = Math.floor(2000 / WS_PACKET_DURATION_MS)
const CONGESTION_TIMEOUT_MS = 5000
const QUEUE_FLUSH_INTERVAL_MS = 20

interface SendResult {
  /** The packet left at once. */
  sent: boolean
  /** Opus frames that had to make room. */
  droppedFrames: number
  queueMs: number
}

interface UplinkOptions {
  canSend(): boolean
  getBufferedAmount(): number
  send(packet: Uint8Array, kind: 'audio' | 'keepalive'): void
  onCongestion(): void
  onDiagnostic(event: string, details: Record<string, unknown>): void
}

export class AudioUplink {
  #queue: Uint8Array[] = []
  #queueTimer: NodeJS.Timeout | undefined
  #keepAliveTimer: NodeJS.Timeout | undefined
  /** Since the keep-alive's last tick. The clock can't tell: a tick may come a fraction early. */
  #hasSentLately = false
  /**
   * Set when the first packet has to wait and kept until the queue has emptied, so it measures the
   * whole jam and not the wait of one packet.
   */
  #congestedSince: number | undefined
  #congestionReported = false
  #hasSentAudio = false

  constructor(private readonly options: UplinkOptions) {}

  get queueMs() {
    return this.#queue.length * WS_PACKET_DURATION_MS
  }

  get queuedPackets() {
    return this.#queue.length
  }

  send(packet: Uint8Array): SendResult {
    const { options } = this
    if (packet.length !== WS_PACKET_BYTES) {
      const details = { bytes: packet.length, expectedBytes: WS_PACKET_BYTES }
      options.onDiagnostic('invalidAudioPacket', details)
      return this.#result(false)
    }
    if (!options.canSend()) return this.#result(false)
    // An empty queue is required as well as a flowing connection, else a new packet would overtake
    // those that still wait.
    if (this.#queue.length === 0 && this.#isFlowing) {
      this.#congestedSince = undefined
      this.#sendAudio(packet)
      return this.#result(true)
    }
    return this.#result(false, this.#enqueue(packet))
  }

  startKeepAlive() {
    this.#stopKeepAlive()
    this.#hasSentLately = false
    this.#keepAliveTimer = setInterval(() => this.#keepAlive(), WS_PACKET_DURATION_MS)
  }

  /** The end of the sound: what still waits leaves now, and nothing follows. */
  finish() {
    // The keep-alive ends first, so no silence can follow the last sound. `#clearQueue` puts a new
    // array in place, which leaves `waiting` intact; its packets then go out without regard to the
    // high-water mark.
    this.#stopKeepAlive()
    const waiting = this.#queue
    this.#clearQueue()
    for (const packet of waiting) this.#sendAudio(packet)
  }

  stop() {
    this.#stopKeepAlive()
    this.#clearQueue()
  }

  get #isFlowing() {
    return this.options.getBufferedAmount() < BUFFER_HIGH_WATER_BYTES
  }

  #result(sent: boolean, droppedFrames = 0): SendResult {
    return { sent, droppedFrames, queueMs: this.queueMs }
  }

  #enqueue(packet: Uint8Array) {
    this.#queue.push(Uint8Array.from(packet))
    // With 12 packets waiting, a 13th gives an excess of 1: the oldest goes, 8 frames are reported
    // as dropped, and 1920 ms remain.
    const excess = Math.max(0, this.#queue.length - MAX_AUDIO_QUEUE_PACKETS)
    this.#queue.splice(0, excess)
    const droppedFrames = excess * WS_PACKET_FRAMES
    if (droppedFrames > 0)
      this.options.onDiagnostic('audioQueueDrop', { droppedFrames, queueMs: this.queueMs })
    this.#congestedSince ??= performance.now()
    this.#queueTimer ??= setInterval(() => this.#flush(), QUEUE_FLUSH_INTERVAL_MS)
    return droppedFrames
  }

  #flush() {
    if (!this.options.canSend()) return this.#clearQueue()
    if (!this.#isFlowing) return this.#reportCongestion()
    // The level is read again before each packet, because every send may raise it; what doesn't
    // fit stays for the next tick in its old order.
    while (this.#queue.length > 0 && this.#isFlowing) this.#sendAudio(this.#queue.shift()!)
    if (this.#queue.length === 0) this.#clearQueue()
  }

  #reportCongestion() {
    // Without a start time the difference becomes minus infinity, which never reaches the timeout.
    const since = this.#congestedSince ?? Number.POSITIVE_INFINITY
    if (this.#congestionReported || performance.now() - since < CONGESTION_TIMEOUT_MS) return
    this.#congestionReported = true
    const bufferedAmount = this.options.getBufferedAmount()
    this.options.onDiagnostic('audioQueueCongested', { queueMs: this.queueMs, bufferedAmount })
    this.options.onCongestion()
  }

  #keepAlive() {
    // Waiting sound rules silence out, which would otherwise get ahead of it. A send skips just
    // the next tick: sound sent 10 ms after a tick suppresses the one at 160 ms, and silence goes
    // out at 320 ms.
    const isDue = !this.#hasSentLately && this.#queue.length === 0
    this.#hasSentLately = false
    if (isDue && this.#isFlowing && this.options.canSend())
      this.options.send(SILENCE_AUDIO_PACKET, 'keepalive')
  }

  #sendAudio(packet: Uint8Array) {
    this.options.send(packet, 'audio')
    this.#hasSentLately = true
    if (this.#hasSentAudio) return
    this.#hasSentAudio = true
    const details = { bytes: packet.length, durationMs: WS_PACKET_DURATION_MS }
    this.options.onDiagnostic('firstAudioPacket', details)
  }

  #clearQueue() {
    clearInterval(this.#queueTimer)
    this.#queueTimer = undefined
    this.#queue = []
    this.#congestedSince = undefined
    this.#congestionReported = false
  }

  #stopKeepAlive() {
    clearInterval(this.#keepAliveTimer)
  }
}
