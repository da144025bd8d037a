/** One connection of one route to the interpretation service. */
import { messageOf } from '@/common/error-message'
import { newId } from '@/common/new-id'
import {
  type FrameKind,
  SENSITIVE_CONTENT,
  SESSION_OVER,
  SUCCESS,
} from '@/common/speech-cloud-frame'
import type { LostConnection, OpenSocket, Socket } from '../../../socket'
import { maskIdentifier } from '../diagnostics/mask-identifier'
import { AudioUplink } from '../sound/audio-uplink'
import { decodeBinaryFrame, encodeBinaryFrame } from './frame'
import type { AiSimulProtocolConfig, AiSimulRouteConfig } from './protocol'
import {
  type AiSimulTranscriptUpdate,
  type RouteReply,
  readRouteReply,
  readTranscriptUpdate,
} from './route-reply'
import { buildMeta, configOf } from './route-request'

/** Opening and handshake together. */
const CONNECT_TIMEOUT_MS = 10_000
/**
 * Counted from the moment `finish` begins to wait, before its two closing frames go out; when it
 * runs out, `finish` answers false.
 */
const TERMINAL_TIMEOUT_MS = 8000
const SPEECH_FAILED = '040102'
/**
 * The third error in a row is the one that counts: 1 and 2 are dropped, 3 goes on to
 * `onFatalError`. A good speech frame sets the count back to 0.
 */
const MAX_CONSECUTIVE_TTS_040102_ERRORS = 2
/**
 * Codes with which a last reply confirms an end. Any other code, also an empty one, makes `finish`
 * answer false.
 */
const TERMINAL_FINISH_SUCCESS_CODES = [SUCCESS, SESSION_OVER]

/** The service's own word for a failure. */
class ServiceError extends Error {
  constructor(
    message: string,
    readonly code: string,
  ) {
    super(message)
  }
}

interface EarphoneWsClientOptions {
  openSocket: OpenSocket
  protocol: AiSimulProtocolConfig
  /** Read for every frame, so that a change takes effect at once. */
  route: AiSimulRouteConfig
  onTranscript(update: AiSimulTranscriptUpdate): void
  /** Opus frames of the translation; `last` ends the utterance. */
  onTts(payload: Uint8Array, last: boolean): void
  onFatalError(error: Error): void
  onUnexpectedClose(): void
  onCongestion(): void
  onDiagnostic(event: string, details: Record<string, unknown>): void
}

interface Pending<Value> {
  outcome: Promise<Value>
  resolve(value: Value): void
  reject(error: Error): void
}

/**
 * The executor of a Promise runs synchronously, so `handles` is already filled when it is spread
 * into the result.
 */
function pending<Value>(): Pending<Value> {
  const handles = {} as Omit<Pending<Value>, 'outcome'>
  const outcome = new Promise<Value>((resolve, reject) =>
    Object.assign(handles, { resolve, reject }),
  )
  return { outcome, ...handles }
}

export class EarphoneWsClient {
  #socket: Socket | undefined
  #cid = ''
  #traceId = ''
  #session = ''
  /**
   * Survives `close()` and `connect()`, so a client that connects again names the same record in
   * its handshake.
   */
  #recordId: string
  #ready = false
  /**
   * Kept from `connect()` until `close()` or a loss; while it is there, further calls of
   * `connect()` share its outcome.
   */
  #connection: Pending<void> | undefined
  #connectTimer: NodeJS.Timeout | undefined
  /**
   * Set from `finish` until `close()`. Its presence stops the uplink and turns service errors into
   * an answer of `finish` instead of a fatal error.
   */
  #terminal: (Pending<boolean> & { lastSession: boolean }) | undefined
  #terminalTimer: NodeJS.Timeout | undefined
  /**
   * The three counters run for the life of the client and are not reset by a new connection.
   */
  #requestSequence = 0
  #responseSequence = 0
  #audioPacketSequence = 0
  #speechErrors = 0
  readonly #reportedFirst = new Set<string>()
  readonly #uplink: AudioUplink

  constructor(private readonly options: EarphoneWsClientOptions) {
    this.#recordId = options.route.recordId ?? ''
    this.#uplink = new AudioUplink({
      // Sound may go out only between the confirmed handshake and the start of the end: before it
      // there is no agreed record, after it the last frame has been announced.
      canSend: () => this.#ready && this.#isOpen && !this.#terminal,
      getBufferedAmount: () => this.getBufferedAmount(),
      send: (packet, kind) => this.#send({ type: 'data' }, packet, kind),
      onCongestion: options.onCongestion,
      onDiagnostic: options.onDiagnostic,
    })
  }

  /** The service has confirmed the connection, which is still there. */
  get isReady() {
    return this.#ready
  }

  getRecordId = () => this.#recordId
  getSessionId = () => this.#session
  getBufferedAmount = () => this.#socket?.unsent ?? 0
  getQueueMs = () => this.#uplink.queueMs

  /** Settles with the handshake. Called again, it answers the same until the connection is gone. */
  connect() {
    if (this.#connection) return this.#connection.outcome
    this.#cid = newId()
    this.#traceId = newId()
    this.#session = ''
    this.#ready = false
    this.#speechErrors = 0
    // A lost connection leaves its socket in the field, so it is let go here before a new one
    // takes its place.
    this.#letGo()
    // The local constant is what gets returned at the end, because a failure in `openSocket` runs
    // `close()`, which empties the field.
    const connection = pending<void>()
    this.#connection = connection
    this.#connectTimer = setTimeout(
      () => this.#failConnect(new Error('AI simul WS connect or handshake timed out')),
      CONNECT_TIMEOUT_MS,
    )
    try {
      this.#socket = this.options.openSocket(this.options.protocol.endpoint, {
        onOpen: () => this.#shakeHands(),
        onMessage: message => this.#receive(message),
        onLost: cause => this.#meetLoss(cause),
      })
    } catch (error) {
      // A failure to open becomes a rejection of the returned promise, so callers have one way of
      // failing to handle.
      this.#failConnect(error as Error)
    }
    return connection.outcome
  }

  /** Gives up what the service has not confirmed yet: a connection, or an end that leaves the record open. */
  cancel() {
    // An end with `lastSession` is left to run, and so is a ready connection that nobody is
    // ending. An unconfirmed handshake and an end that keeps the record open are closed, the
    // latter answering false.
    if (this.#terminal ? !this.#terminal.lastSession : !this.#ready) this.close()
  }

  sendAudio(packet: Uint8Array) {
    return this.#uplink.send(packet)
  }

  /**
   * Ends the connection, and with `lastSession` the record too. Answers whether the service has
   * confirmed it.
   */
  async finish(lastSession: boolean): Promise<boolean> {
    // Without an open socket nothing can be confirmed, so this answers false at once and sends
    // nothing.
    if (!this.#isOpen) {
      const details = { reason: 'socketNotOpen', ready: this.#ready, ...this.#sequences }
      this.#diagnose('wsFinishSkipped', details)
      return false
    }
    // A second call joins the first end and gets its answer, even if it asks for another
    // `lastSession`.
    if (this.#terminal) return this.#terminal.outcome
    const terminal = { ...pending<boolean>(), lastSession }
    this.#diagnose('wsFinishBegin', {
      lastSession,
      ...this.#names,
      queuedAudioPackets: this.#uplink.queuedPackets,
      bufferedAmount: this.getBufferedAmount(),
      ...this.#sequences,
    })
    // Comes before `#terminal` is set, because from then on `canSend` answers false and the uplink
    // could send nothing more.
    this.#uplink.finish()
    this.#terminal = terminal
    this.#terminalTimer = setTimeout(() => {
      this.#diagnose('wsTerminalTimeout', {
        timeoutMs: TERMINAL_TIMEOUT_MS,
        ...this.#sequences,
        ...this.#names,
      })
      this.#settleTerminal(false)
    }, TERMINAL_TIMEOUT_MS)
    // The end of the sound is announced first, and the closing of the connection second. Both
    // frames carry no payload.
    this.#send({ type: 'data', lastFrame: true })
    this.#send({ type: 'close', lastSession })
    // Settled by a last control reply, by an error reply, by the timer or by `close()`, whichever
    // comes first; a promise ignores later attempts.
    const complete = await terminal.outcome
    this.#diagnose('terminalCtr', {
      complete,
      recordId: maskIdentifier(this.#recordId),
      lastSession,
    })
    this.close()
    return complete
  }

  /**
   * Can be called at any time and repeatedly. The state is emptied before the promises are
   * settled, so whoever waits on them can call `connect()` again and gets a new connection.
   */
  close() {
    const connection = this.#connection
    this.#connection = undefined
    this.#ready = false
    this.#speechErrors = 0
    clearTimeout(this.#connectTimer)
    this.#uplink.stop()
    this.#letGo()
    // Has an effect only while the handshake is open: a connection that was confirmed, or that
    // `#failConnect` has already rejected with its own error, keeps that outcome.
    connection?.reject(new Error('AI simul WS connection was cancelled'))
    this.#settleTerminal(false)
    this.#terminal = undefined
  }

  get #isOpen() {
    return this.#socket?.isOpen ?? false
  }

  get #sequences() {
    return { requestSequence: this.#requestSequence, responseSequence: this.#responseSequence }
  }

  get #names() {
    return { sid: this.#session || undefined, recordId: this.#recordId }
  }

  get #maskedNames() {
    return { cid: maskIdentifier(this.#cid), recordId: maskIdentifier(this.#recordId) }
  }

  #diagnose(event: string, details: Record<string, unknown>) {
    this.options.onDiagnostic(event, details)
  }

  /**
   * Once per client, not per connection, since the set is never emptied.
   */
  #reportFirst(event: string) {
    if (this.#reportedFirst.has(event)) return
    this.#reportedFirst.add(event)
    this.#diagnose(event, this.#maskedNames)
  }

  #letGo() {
    this.#socket?.letGo()
    this.#socket = undefined
  }

  /**
   * Rejects before closing, so that the caller sees this error and not the general one about a
   * cancelled connection.
   */
  #failConnect(error: Error) {
    this.#connection?.reject(error)
    this.close()
  }

  /**
   * Does nothing but clear the timer when no end is under way. `#terminal` stays set, so replies
   * that come before `close()` are still judged as part of the end.
   */
  #settleTerminal(complete: boolean) {
    clearTimeout(this.#terminalTimer)
    this.#terminal?.resolve(complete)
  }

  /**
   * The handshake is an empty data frame whose header holds the whole configuration. The
   * connection is ready only when `#handleControl` accepts the reply.
   */
  #shakeHands() {
    this.#diagnose('wsOpen', { cid: maskIdentifier(this.#cid) })
    this.#send({ type: 'data' })
  }

  /**
   * Before readiness a loss fails `connect()`; afterwards it goes to `onUnexpectedClose`, and the
   * next `connect()` opens a new socket. An end that is under way then waits for its timer or for
   * `close()`.
   */
  #meetLoss({ code, reason }: LostConnection) {
    const ready = this.#ready
    this.#diagnose('wsClose', {
      code,
      reason,
      intentional: false,
      ready,
      ...this.#names,
      ...this.#sequences,
      queuedAudioPackets: this.#uplink.queuedPackets,
    })
    clearTimeout(this.#connectTimer)
    if (!ready) return this.#failConnect(new Error('AI simul WS closed before ready'))
    this.#ready = false
    this.#connection = undefined
    this.options.onUnexpectedClose()
  }

  /**
   * Needs a socket. The header is built anew for each frame, so it takes up the current route,
   * session and record ID.
   */
  #send(
    kind: FrameKind,
    payload?: Uint8Array,
    payloadKind: 'control' | 'audio' | 'keepalive' = 'control',
  ) {
    const { protocol, route } = this.options
    const names = {
      session: this.#session,
      cid: this.#cid,
      traceId: this.#traceId,
      recordId: this.#recordId,
    }
    const meta = buildMeta(protocol, route, names, kind)
    this.#socket!.send(encodeBinaryFrame(meta, payload))
    this.#requestSequence += 1
    // Counts the frames with a payload, whatever their `payloadKind`.
    if (payload) this.#audioPacketSequence += 1
    // The counter is not reset, so the configuration is logged for the first request of the client
    // only, not for each reconnection.
    if (this.#requestSequence === 1) this.#diagnose('wsRequestConfig', configOf(meta))
    this.#diagnose('wsRequest', {
      requestSequence: this.#requestSequence,
      type: kind.type,
      lastFrame: meta.l,
      lastSession: meta.c.param.lastsession,
      sid: this.#session || undefined,
      cid: maskIdentifier(this.#cid),
      recordId: this.#recordId,
      payloadBytes: payload?.length ?? 0,
      audioPacketSequence: payload && this.#audioPacketSequence,
      payloadKind,
      bufferedAmount: this.getBufferedAmount(),
    })
  }

  #receive(message: Uint8Array<ArrayBuffer>) {
    this.#responseSequence += 1
    let frame: ReturnType<typeof decodeBinaryFrame>
    try {
      frame = decodeBinaryFrame(message)
    } catch (error) {
      this.#diagnose('wsDecodeError', {
        responseSequence: this.#responseSequence,
        frameBytes: message.length,
        message: messageOf(error),
      })
      // A frame that cannot be decoded has no connection ID to check, so it is reported as fatal
      // without a look at the state.
      return this.options.onFatalError(error as Error)
    }
    const reply = readRouteReply(frame.meta)
    this.#reportReply(reply, frame.payload.length)
    // Replies to another connection ID are logged above but change nothing here.
    if (reply.cid === this.#cid) this.#handle(reply, frame.payload)
  }

  #reportReply({ header, ...reply }: RouteReply, payloadBytes: number) {
    this.#diagnose('wsResponse', {
      responseSequence: this.#responseSequence,
      type: reply.type,
      code: reply.code || undefined,
      detail: reply.detail || undefined,
      lastFrame: reply.isLast,
      sid: reply.session || this.#session || undefined,
      cid: maskIdentifier(reply.cid),
      recordId: reply.recordId || undefined,
      payloadBytes,
      textBytes: Buffer.byteLength(reply.text),
      textSerial: header.textserial,
      pgs: header.pgs,
      segmentStart: header.segmentstart,
    })
  }

  /**
   * The order matters: the session is taken over first, because the handshake check needs it;
   * errors are sorted out before the types, so `#handleControl` sees only replies with the success
   * code or none.
   */
  #handle(reply: RouteReply, payload: Uint8Array) {
    if (reply.session) this.#session = reply.session
    const previousRecordId = this.#recordId
    // A record counts as foreign only when both sides have named one and the names differ; the
    // first name that the service gives is therefore accepted.
    const isForeign = previousRecordId && reply.recordId && reply.recordId !== previousRecordId
    if (reply.type === 'ctr' && isForeign) {
      // During the handshake a foreign record fails the connection. Later it only matters if it is
      // the last reply, which then confirms nothing.
      if (!this.#ready) this.#failConnect(new Error('AI simul WS returned a mismatched record ID'))
      else if (reply.isLast) this.#settleTerminal(false)
      return
    }
    if (reply.recordId) this.#recordId = reply.recordId
    // On a running connection such a reply costs one result, not the session. Before readiness, or
    // as the last reply during an end, it goes on to `#handleError`, since somebody is waiting for
    // an answer.
    if (reply.code === SENSITIVE_CONTENT && this.#ready && !(this.#terminal && reply.isLast)) {
      return this.#diagnose('sensitiveContentFrameDropped', {
        terminal: reply.isLast,
        duringFinish: this.#terminal !== undefined,
        ...this.#maskedNames,
      })
    }
    if (reply.isError) return this.#handleError(reply, payload.length)
    if (reply.type === 'ctr') return this.#handleControl(reply)
    if (reply.type === 'tts') return this.#handleSpeech(reply, payload)
    if (reply.type !== 'iat' && reply.type !== 'its') return
    this.#reportFirst(reply.type === 'iat' ? 'firstIat' : 'firstIts')
    this.options.onTranscript(readTranscriptUpdate(this.options.route.side, reply))
  }

  /**
   * An error ends up in one of four places: dropped as a tolerated speech error, rejecting
   * `connect()`, reported as fatal, or answering `finish`.
   */
  #handleError(reply: RouteReply, payloadBytes: number) {
    const { code, type, detail, isLast } = reply
    const error = new ServiceError(detail || `AI simul service error: ${code}`, code)
    const { responseSequence } = this.#sequences
    const names = this.#maskedNames
    this.#diagnose('ctrError', { code, type, detail, terminal: isLast, responseSequence, ...names })
    if (this.#isSpeechError(reply)) {
      this.#speechErrors += 1
      const isTolerated = this.#speechErrors <= MAX_CONSECUTIVE_TTS_040102_ERRORS
      this.#diagnose(isTolerated ? 'ttsErrorFrameDropped' : 'ttsErrorToleranceExceeded', {
        code,
        detail,
        responseSequence,
        payloadBytes,
        consecutiveCount: this.#speechErrors,
        toleranceLimit: MAX_CONSECUTIVE_TTS_040102_ERRORS,
        sid: this.#session || undefined,
        ...names,
      })
      if (isTolerated) return
    }
    if (!this.#ready) return this.#failConnect(error)
    if (!this.#terminal) return this.options.onFatalError(error)
    // `SESSION_OVER` reaches this point because `readRouteReply` takes every code but `SUCCESS`
    // for an error, though it confirms an end. An error that is not the last reply makes `finish`
    // answer false straight away.
    const isAccepted = isLast && TERMINAL_FINISH_SUCCESS_CODES.includes(code)
    if (isAccepted)
      this.#diagnose('terminalFrameAccepted', { type, code, recordId: names.recordId })
    this.#settleTerminal(isAccepted)
  }

  /**
   * Tolerance applies only to a running connection. During the handshake or an end, the same code
   * is treated like any other error.
   */
  #isSpeechError({ code, type, isLast }: RouteReply) {
    return code === SPEECH_FAILED && type === 'tts' && !isLast && this.#ready && !this.#terminal
  }

  #handleControl({ code, recordId, isLast }: RouteReply) {
    if (!this.#ready) {
      // All three are needed: the success code, a record ID and a session, which `#handle` may
      // have taken from this very reply. A missing code is refused too.
      if (code !== SUCCESS || !recordId || !this.#session) {
        const message = 'AI simul WS handshake did not return a valid record ID'
        return this.#failConnect(new Error(message))
      }
      // Set before the keep-alive starts and `connect()` resolves, since `canSend` depends on it.
      this.#ready = true
      clearTimeout(this.#connectTimer)
      this.#uplink.startKeepAlive()
      this.#diagnose('firstCtr', this.#maskedNames)
      this.#connection?.resolve()
    }
    // A reply about another record never comes here.
    if (isLast) this.#settleTerminal(TERMINAL_FINISH_SUCCESS_CODES.includes(code))
  }

  #handleSpeech({ isLast }: RouteReply, payload: Uint8Array) {
    // Only a speech frame without an error ends a run of errors; recognition and translation
    // results in between leave the count as it is.
    if (this.#speechErrors > 0) {
      const details = {
        previousConsecutiveCount: this.#speechErrors,
        responseSequence: this.#responseSequence,
        ...this.#maskedNames,
      }
      this.#diagnose('ttsErrorToleranceRecovered', details)
      this.#speechErrors = 0
    }
    this.#reportFirst('firstTts')
    this.options.onTts(payload, isLast)
  }
}
