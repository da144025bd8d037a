import { setTimeout as wait } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { asBuffer } from '../control'
import type { Endpoints } from '../endpoints'
import type { Fields } from '../fields'
import { pause } from '../orders'
import { INVALID, Refusal, SUCCESS } from '../reply'
import { checkLogin, type Envelope, parseEnvelope, readEnvelope } from './envelope'
import { replyFrame, splitMessage } from './frame'
import {
  type ReplySteer,
  type SpeechCloudRequest,
  type SpeechCloudService,
  type SpeechCloudSteering,
  speechCloudPaths,
} from './steering'
import type { Tokens } from './tokens'

export interface Platform {
  endpoints: Endpoints
  tokens: Tokens
  steering: SpeechCloudSteering
}

export interface Reply {
  /** The fields of the service; `cid`, `c` and `l` are added. */
  header: Fields
  payload?: Buffer
  /** Milliseconds of work before this frame. */
  pause: number
}

interface ServiceOptions {
  /** Type of the reply frames. */
  type: string
  /** What their description says on success, in the service's own spelling. */
  success: string
  /** Requests come as binary frames in place of text messages. */
  framed?: boolean
  /** Checks requests of another form, their login included; nothing for those of the usual one. */
  read?(fields: Fields): Envelope | undefined
  /** Called when a client connects, so that slow preparations are over when it asks. */
  prepare?(): void
  /** Raises a `Refusal` for what the service can't do. */
  answer(envelope: Envelope, steer: ReplySteer): AsyncIterable<Reply> | Iterable<Reply>
}

/** Serves a socket that takes each request as one text message and answers it in several frames. */
export function serveRequests(
  speechCloud: Platform,
  name: SpeechCloudService,
  options: ServiceOptions,
) {
  const { endpoints, steering } = speechCloud
  endpoints.socket(speechCloudPaths[name], socket => {
    options.prepare?.()
    socket.on('message', (data, isBinary) => {
      const message = asBuffer(data)
      const request: SpeechCloudRequest = { envelope: {}, frames: 0, audio: 0 }
      steering.record(name, request)
      respond(socket, message, isBinary, request).catch(error => {
        endpoints.log(
          `${speechCloudPaths[name]} failed: ${error instanceof Error ? error.stack : error}`,
        )
        socket.terminate()
      })
    })
  })

  async function respond(
    socket: WebSocket,
    message: Buffer,
    isBinary: boolean,
    request: SpeechCloudRequest,
  ) {
    const steer = steering.take(name)
    const sender = new Sender(socket, request, steer)
    try {
      const envelope = open(message, isBinary, request)
      await wait(steer.delay ?? 0)
      if (steer.code) throw new Refusal(steer.code, steer.desc ?? 'Ordered by a test')
      await sender.sendAll(options, envelope)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      if (!steer.code) {
        request.refused = error.message
        endpoints.log(`Refused ${speechCloudPaths[name]}: ${error.message}`)
      }
      const { cid } = request.envelope
      const usellm = steer.usellm ?? false
      const header = { cid, t: options.type, c: error.code, d: error.message, usellm, l: true }
      sender.send(header)
    }
    if (steer.drop) socket.terminate()
  }

  function open(message: Buffer, isBinary: boolean, request: SpeechCloudRequest) {
    if (isBinary !== Boolean(options.framed)) {
      throw new Refusal(
        INVALID,
        `Requests are ${options.framed ? 'binary frames' : 'text messages'}`,
      )
    }
    request.envelope = isBinary
      ? splitMessage(message).header
      : parseEnvelope(message.toString('utf8'))
    const special = options.read?.(request.envelope)
    if (special) return special
    const envelope = readEnvelope(request.envelope)
    checkLogin(envelope, endpoints.accounts, speechCloud.tokens)
    return envelope
  }
}

/** Sends the frames of one answer, as far as the connection and the test let it. */
class Sender {
  constructor(
    private readonly socket: WebSocket,
    private readonly request: SpeechCloudRequest,
    private readonly steer: ReplySteer,
  ) {}

  get isDone() {
    const { socket, request, steer } = this
    return socket.readyState !== socket.OPEN || request.frames >= (steer.frames ?? Infinity)
  }

  async sendAll({ type, success, answer }: ServiceOptions, envelope: Envelope) {
    let next: Reply | undefined
    const head = { cid: envelope.cid, t: type, c: SUCCESS, d: success }
    for await (const reply of answer(envelope, this.steer)) {
      if (next) this.send({ ...head, ...next.header, l: false }, next.payload)
      if (this.isDone) return
      next = reply
      await wait(this.request.frames ? (this.steer.frameDelay ?? reply.pause) : reply.pause)
    }
    await pause(this.steer.late)
    if (next) this.send({ ...head, ...next.header, l: true }, next.payload)
  }

  send(header: Fields, payload?: Buffer) {
    if (this.isDone) return
    this.request.firstFrameAt ??= performance.timeOrigin + performance.now()
    this.socket.send(replyFrame(header, payload))
    this.request.frames += 1
    this.request.audio += payload?.length ?? 0
  }
}
