/**
 * Carries one recording to the interpretation service, over as many connections as it takes, and
 * turns the replies into paragraphs. All connections continue the same record, one after the other:
 * the next one begins when the service has all of the last. Sound that arrives meanwhile waits for it.
 */
import { randomUUID } from 'node:crypto'
import { messageOf } from '@/common/error-message'
import { type FrameHeader, LOGON_FAILED } from '@/common/speech-cloud-frame'
import type { ParagraphSnapshot, RecorderError, ServiceAuth } from '../bridge/contract'
import { ParagraphSegmenter } from '../paragraph-segmenter'
import { until } from '../waiting'
import { InterpretationConnection } from './interpretation-connection'
import { interpretationFrame, readInterpretationReply } from './interpretation-frame'
import { createNewLogFile, log } from './socket-log'

/** "paused": no sound is expected; "closed" is final. */
type RealtimeClientStatus = 'idle' | 'connecting' | 'open' | 'reconnecting' | 'paused' | 'closed'

interface RealtimeClientOptions {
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
  /** The service has the whole record. */
  onRecordSaved?(recordId: string): void
  onError(error: RecorderError): void
}

const MOST_RECONNECTS = 3
/** How long a resume waits for its connection. */
const RESUME_LIMIT = 5000
/** The end of a recording does so until a connection that hangs has been given up, and tried again. */
const END_LIMIT = 12_000
/** How often the end of a record is told, at most: the line may break before the service has it. */
const MOST_ENDS = 2

export class RealtimeWsClient {
  #status: RealtimeClientStatus = 'idle'
  #connection: InterpretationConnection | undefined
  /** The last connection, while it still has something to tell the service. */
  #ending: Promise<unknown> | undefined
  /** A pause came before the connection was there to take the sound that waits for it. */
  #pausesWhenOpen = false
  #recordId = ''
  #cid = ''
  #reconnectAttempts = 0
  #reconnectTimer: NodeJS.Timeout | undefined
  #options!: RealtimeClientOptions
  readonly #segmenter = new ParagraphSegmenter()
  /** Sound that waits for the next connection. */
  #unsent: Uint8Array[] = []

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
    if (this.#connection) this.#connection.send(sound)
    else this.#unsent.push(sound)
  }

  /** Keeps the record open. What has been said until now still goes to the service. */
  pause() {
    if (this.#status === 'connecting' || this.#status === 'reconnecting') {
      this.#pausesWhenOpen = true
      return
    }
    if (this.#status !== 'open') return
    this.#status = 'paused'
    void this.#endConnection(false)
    log('INFO', 'Paused recording', this.#names)
  }

  /** Settles when the record goes on. After a failure the client goes on trying by itself. */
  async resume() {
    this.#pausesWhenOpen = false
    // It was still connecting when the pause came.
    if (['connecting', 'reconnecting', 'open'].includes(this.#status)) return
    if (this.#status !== 'paused') throw new Error(`Cannot resume from status: ${this.#status}`)
    log('INFO', 'Resuming recording', this.#names)
    this.#reconnectAttempts = 0
    this.#status = 'connecting'
    try {
      await this.#ending
      if (this.getStatus() === 'connecting' && !this.#connection) this.#connect()
      await this.#waitForConnection(RESUME_LIMIT)
    } catch (error) {
      log('ERROR', 'Failed to resume', { error: messageOf(error) })
      throw error
    }
    log('INFO', 'Resumed recording', this.#names)
  }

  /** Completes the record, or reports once why it could not. */
  async stop() {
    clearTimeout(this.#reconnectTimer)
    const { onRecordSaved, onError } = this.#options
    let failure: RecorderError | undefined
    // A record that is complete after all refuses sound that it gets again, which is no failure.
    this.#options = { ...this.#options, onError: error => (failure = error) }
    try {
      const isSaved = await this.#completeRecord()
      if (isSaved && this.#recordId) onRecordSaved?.(this.#recordId)
      else if (failure) onError(failure)
      log('INFO', 'Stopped recording', { reason: 'user-end', ...this.#names })
    } catch (error) {
      const message = messageOf(error)
      log('ERROR', 'Failed to stop gracefully', { error: message })
      onError(failure ?? { code: 'NETWORK_ERROR', message })
    }
    clearTimeout(this.#reconnectTimer)
    this.#connection?.letGo()
    this.#connection = undefined
    this.#status = 'closed'
    this.#recordId = ''
    this.#unsent = []
    this.#segmenter.reset()
  }

  get #names() {
    return { cid: this.#cid, recordId: this.#recordId }
  }

  /** Answers whether there is a record that the service now has. */
  async #completeRecord() {
    this.#pausesWhenOpen = false
    await this.#ending
    // Nothing has been said that the service would have to keep.
    if (!this.#recordId && this.#unsent.length === 0 && !this.#connection?.hasSound) return false
    log('INFO', `Stopping from ${this.#status} state`, this.#names)
    this.#reconnectAttempts = 0
    for (let ends = 0; ends < MOST_ENDS; ends++) {
      if (!this.#connection) this.#connect()
      await this.#waitForConnection(END_LIMIT)
      const end = await this.#endConnection(true)
      if (end !== 'lost') return end === 'taken'
    }
    throw new Error('Connection lost')
  }

  #endConnection(lastSession: boolean) {
    const connection = this.#connection!
    this.#connection = undefined
    const ending = connection.end(lastSession).then(end => {
      if (end === 'lost') this.#unsent.unshift(...connection.unheard)
      if (this.#ending === ending) this.#ending = undefined
      return end
    })
    this.#ending = ending
    return ending
  }

  #connect() {
    clearTimeout(this.#reconnectTimer)
    this.#status = 'connecting'
    // Its words don't go on with those that were being said over the last one.
    this.#segmenter.forceSegmentation()
    const { wsUrl, getSourceLang, getTargetLang, getAuth, ...options } = this.#options
    const cid = this.#cid
    /** What a connection was told last holds for its last words, too. */
    let languages = { sourceLang: getSourceLang(), targetLang: getTargetLang() }
    log('INFO', 'Connecting to WebSocket', { url: wsUrl, cid, ...languages })
    const connection = new InterpretationConnection({
      url: wsUrl,
      sound: this.#unsent,
      buildFrame: (kind, pcm) => {
        if (this.#connection === connection)
          languages = { sourceLang: getSourceLang(), targetLang: getTargetLang() }
        const content = {
          cid,
          ...languages,
          auth: getAuth(),
          autoDirection: options.autoDirection ?? false,
          recordId: this.#recordId,
          recordTitle: options.recordTitle,
        }
        return interpretationFrame(content, kind, pcm)
      },
      onOpen: () => {
        this.#status = 'open'
        log('INFO', 'WebSocket connected', { url: wsUrl, cid })
        if (this.#pausesWhenOpen) this.pause()
      },
      onReply: header => this.#handle(header, languages),
      onLost: cause => {
        log('ERROR', 'WebSocket error', { message: cause.message, code: cause.code, cid })
        this.#unsent.unshift(...connection.unheard)
        if (connection.hasServed) this.#reconnectAttempts = 0
        this.#loseConnection()
      },
    })
    this.#connection = connection
    this.#unsent = []
  }

  #loseConnection() {
    this.#connection = undefined
    this.#reconnectAttempts += 1
    if (this.#reconnectAttempts > MOST_RECONNECTS) {
      const message = `Failed to reconnect after ${MOST_RECONNECTS} attempts`
      this.#options.onError({ code: 'NETWORK_ERROR', message })
      this.#status = 'paused'
      return
    }
    this.#status = 'reconnecting'
    const delay = 1000 * 2 ** (this.#reconnectAttempts - 1)
    this.#reconnectTimer = setTimeout(() => {
      this.#cid = randomUUID()
      this.#connect()
    }, delay)
  }

  async #waitForConnection(limit: number) {
    if (!(await until(() => this.#status === 'open', limit))) throw new Error('Connection timeout')
  }

  #handle(header: FrameHeader, languages: { sourceLang: string; targetLang: string }) {
    const { onError, onRecordIdAssigned, onParagraphsUpdate } = this.#options
    const reply = readInterpretationReply(header)
    const { errorCode, recordId, kind } = reply
    if (errorCode) {
      const cause = errorCode === LOGON_FAILED ? 'loginRefused' : undefined
      const message = `Recognition error: ${errorCode}`
      return onError({ code: 'RECOGNITION_ERROR', message, cause, detail: errorCode })
    }
    if (recordId && !this.#recordId) {
      this.#recordId = recordId
      onRecordIdAssigned?.(recordId)
    }
    if (kind === 'iat') this.#segmenter.ingestIat({ ...reply, lang: languages.sourceLang })
    if (kind === 'its') this.#segmenter.ingestIts({ ...reply, lang: languages.targetLang })
    onParagraphsUpdate(this.#segmenter.snapshot())
  }
}
