/*
 * Queues the events of one socket and runs them one at a time: each binary frame is split and
 * passed to the subclass's `take`, and closing leads to `save`. Errors from any step end in
 * `fail`, which answers a refusal and ends the connection for anything else.
 */
import type { WebSocket } from 'ws'
import { asBuffer } from '../control'
import type { Fields } from '../fields'
import { INVALID, Refusal, SUCCESS } from '../reply'
import { replyFrame, splitMessage } from './frame'

/** A connection that takes live sound. Frames are answered in their order, however long one takes. */
export abstract class FrameConnection {
  private cid = ''
  private lastRefusal = ''
  private last: Promise<void> = Promise.resolve()

  constructor(
    readonly socket: WebSocket,
    private readonly refused: (reason: string) => void,
  ) {
    const inTurn = (step: () => unknown) => {
      // Catching inside the chain lets later frames run after a failed one.
      this.last = this.last.then(async () => void (await step())).catch(error => this.fail(error))
    }
    socket.on('message', (data, isBinary) => inTurn(() => this.receive(asBuffer(data), isBinary)))
    // Queued like a frame, so saving waits until the sound received before it has been taken.
    socket.on('close', () => inTurn(() => this.save()))
  }

  protected abstract take(header: Fields, sound: Buffer): unknown
  protected abstract save(): void

  send(header: Fields, payload?: Buffer) {
    // Queued steps may still answer after the client has left.
    if (this.socket.readyState !== this.socket.OPEN) return
    const head = { cid: this.cid, c: SUCCESS, d: 'Success', l: false, ...header }
    this.socket.send(replyFrame(head, payload))
  }

  private receive(message: Buffer, isBinary: boolean) {
    if (!isBinary) throw new Refusal(INVALID, 'Frames are binary messages')
    const { header, payload } = splitMessage(message)
    // Set before `take`, so that a refusal carries this frame's id; frames without one keep the
    // previous id.
    if (typeof header.cid === 'string') this.cid = header.cid
    return this.take(header, payload)
  }

  private fail(error: unknown) {
    if (!(error instanceof Refusal)) {
      this.refused(error instanceof Error ? (error.stack ?? error.message) : String(error))
      return this.socket.terminate()
    }
    // A client that goes on sending hears the same reason only once.
    if (error.message === this.lastRefusal) return
    // Only the latest reason is remembered: A, A, B, A is told as A, B, A.
    this.lastRefusal = error.message
    this.refused(error.message)
    this.send({ t: 'ctr', c: error.code, d: error.message })
  }
}
