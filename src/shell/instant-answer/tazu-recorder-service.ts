/**
 * Hears the computer's sound for the answer service. The sound flows only while the status is
 * "recording"; a session that another one has replaced reaches nobody any more.
 */
import { setImmediate as afterReply } from 'node:timers/promises'
import { messageOf } from '@/common/error-message'
import type {
  TazuError,
  TazuIpcResult,
  TazuLanguage,
  TazuRecorderStatus,
  TazuStartOptions,
} from '../bridge/contract'
import { type Capture, isCaptureAvailable, soundDevices, startCapture } from '../sound-capture'
import { startTazuLog, tazuLog } from './answer-log'
import type { TazuServerEvent } from './server-event'
import { ConnectCancelled, TazuWsClient } from './tazu-ws-client'

/** Why a start is refused, as the log names it and as the pages are told. */
const obstacles = {
  already_recording: 'Tazu已在录音中',
  native_addon_unavailable: '录音模块未加载',
  virtual_driver_missing: 'MAC_VIRTUAL_DEVICE_NOT_FOUND',
}

export interface TazuRecorderEvents {
  onStatusChange(status: TazuRecorderStatus): void
  onServerEvent(event: TazuServerEvent): void
  onError(error: TazuError): void
}

/** What belongs to one session, from its start to its end. */
interface Session {
  options: TazuStartOptions
  /** The language chosen since the session was made; each new connection has to be told. */
  language?: TazuLanguage
  capture?: Capture
  client?: TazuWsClient
}

export class TazuRecorderService {
  #status: TazuRecorderStatus = 'idle'
  #session: Session | undefined
  #resuming: Promise<boolean> | undefined
  #stopping: Promise<TazuIpcResult> | undefined
  #unsentChunks = 0

  constructor(private readonly events: TazuRecorderEvents) {}

  getStatus() {
    return this.#status
  }

  /** Doesn't wait for the connection, whose failure is an event. */
  startRecording(options: TazuStartOptions): TazuIpcResult {
    const { sessionId, language, wsUrl, recordType } = options
    startTazuLog(sessionId)
    tazuLog('start_requested', { sessionId, language, hasWsUrl: Boolean(wsUrl), recordType })
    const obstacle = this.#findObstacle()
    if (obstacle) {
      tazuLog('start_rejected', { reason: obstacle })
      return { success: false, error: obstacles[obstacle] }
    }
    // A session that was only paused may still hold its connection.
    this.#abandon(this.#session)
    const session: Session = { options }
    this.#session = session
    this.#stopping = undefined
    this.#unsentChunks = 0
    try {
      this.#startCapture(session)
      tazuLog('native_recording_started', { sessionId })
      if (wsUrl) this.#connectInBackground(session)
      else tazuLog('ws_missing', { sessionId })
    } catch (error) {
      const message = messageOf(error)
      tazuLog('start_failed', { message })
      this.#abandon(session)
      this.#setStatus('idle')
      return { success: false, error: message }
    }
    this.#setStatus('recording')
    return { success: true }
  }

  /** The connection stays open, so that the session can go on at once. */
  pauseRecording() {
    if (this.#status !== 'recording') return tazuLog('pause_rejected', { status: this.#status })
    tazuLog('pause_requested')
    const { capture, client } = this.#session ?? {}
    try {
      capture?.pause()
    } catch (error) {
      const message = messageOf(error)
      tazuLog('pause_failed', { message })
      // The sound still flows, and the pages have to show it.
      if (client?.getConnectionState())
        return this.events.onError({ code: 'PAUSE_FAILED', message })
      // Without a connection it reaches nobody, and the session must be ready for the next one.
      capture?.stop().catch(logHeldCapture)
    }
    this.#setStatus('paused')
  }

  /** Answers whether the session goes on. The only way to a new connection after a lost one. */
  resumeRecording() {
    this.#resuming ??= this.#resume().finally(() => {
      this.#resuming = undefined
    })
    return this.#resuming
  }

  /** Calls in a row share one stop. Fails when the sound can't be let go of: the session is paused then. */
  stopRecording() {
    if (this.#stopping) return this.#stopping
    const stopping = this.#stop().finally(() => {
      if (this.#stopping === stopping) this.#stopping = undefined
    })
    this.#stopping = stopping
    return stopping
  }

  /** Answers whether the service is told. */
  cancelAnswer(qaId: string, reason: string) {
    return this.#session?.client?.cancelAnswer(qaId, reason) ?? false
  }

  /** Counts for the answers to come, also where the connection is still to be made. */
  changeLanguage(language: TazuLanguage) {
    if (!this.#session) return
    this.#session.language = language
    this.#session.client?.changeLanguage(language)
  }

  /** Ends everything, for when no page is left that shows it or could try again. */
  async destroy() {
    const session = this.#session
    this.#session = undefined
    if (['recording', 'paused'].includes(this.#status)) this.#setStatus('stopped')
    await this.#abandon(session)
  }

  #findObstacle(): keyof typeof obstacles | undefined {
    if (this.#status === 'recording') return 'already_recording'
    if (!isCaptureAvailable()) return 'native_addon_unavailable'
    if (!soundDevices().checkVirtualDriver().installed) return 'virtual_driver_missing'
  }

  async #resume() {
    const session = this.#session
    const status = this.#status
    const client = session?.client
    const wsConnected = client?.getConnectionState() ?? false
    const { wsUrl = '', sessionId } = session?.options ?? {}
    tazuLog('resume_requested', { status, hasWsClient: Boolean(client), wsConnected })
    if (status !== 'paused' || !session) {
      tazuLog('resume_rejected', { reason: 'invalid_state', status })
      return false
    }
    try {
      if (wsUrl && !wsConnected) {
        void client?.close()
        session.client = this.#createClient(session)
        await session.client.connect()
        tazuLog('ws_reconnected', { sessionId })
      } else tazuLog('ws_reused', { sessionId, connected: wsConnected })
      // It may have been stopped while it was connecting.
      if (this.#session !== session || this.#status !== 'paused') return false
      this.#startCapture(session)
      tazuLog('native_recording_resumed', { sessionId })
    } catch (error) {
      if (error instanceof ConnectCancelled) return false
      const message = messageOf(error)
      tazuLog('resume_failed', { message })
      this.events.onError({ code: 'RESUME_FAILED', message })
      return false
    }
    this.#setStatus('recording')
    return true
  }

  async #stop(): Promise<TazuIpcResult> {
    const session = this.#session
    tazuLog('stop_requested', { status: this.#status })
    try {
      await session?.capture?.stop()
    } catch (error) {
      const message = messageOf(error)
      tazuLog('stop_failed', { message })
      if (this.#session === session && this.#status === 'recording') this.#setStatus('paused')
      return { success: false, error: message }
    }
    // Every window shows the end at once, whatever the service is still to be told.
    const isLive = ['recording', 'paused'].includes(this.#status)
    if (this.#session === session && isLive) this.#setStatus('stopped')
    return { success: true, isSaved: await session?.client?.close() }
  }

  #startCapture(session: Session) {
    const { recordType } = session.options
    const outputDevice = soundDevices().pickDefaultOutputDevice()
    const source = { recordType, inputDevice: '', outputDevice }
    session.capture = startCapture(source, pcm => {
      if (this.#session === session && this.#status === 'recording' && session.client)
        session.client.sendPcm(pcm)
      else this.#countUnsent(pcm)
    })
  }

  #countUnsent(pcm: Uint8Array) {
    this.#unsentChunks += 1
    if (this.#unsentChunks !== 1 && this.#unsentChunks % 50 !== 0) return
    const details = { bytes: pcm.length, count: this.#unsentChunks, status: this.#status }
    tazuLog('pcm_not_forwarded', details)
  }

  #connectInBackground(session: Session) {
    const client = this.#createClient(session)
    session.client = client
    client.connect().catch(async error => {
      // An invalid address fails at once, but the pages have to hear of the start first.
      await afterReply()
      if (error instanceof ConnectCancelled || session.client !== client) return
      const message = `网络连接失败: ${messageOf(error)}`
      this.#tell(session, { code: 'WS_CONNECT_FAILED', message, fatal: true })
    })
    tazuLog('ws_connect_requested', { sessionId: session.options.sessionId })
  }

  #createClient(session: Session): TazuWsClient {
    const client = new TazuWsClient({
      wsUrl: session.options.wsUrl,
      onOpen() {
        if (session.language) client.changeLanguage(session.language)
      },
      onEvent: event => {
        if (this.#session === session) this.events.onServerEvent(event)
      },
      onError: error => {
        if (session.client === client) this.#tell(session, error)
      },
    })
    return client
  }

  #tell(session: Session, error: TazuError) {
    console.error('[Tazu]', error.code, error.message)
    if (this.#session === session) this.events.onError(error)
  }

  /** Lets go of the sound at once, and of the connection as soon as it has been told. */
  async #abandon(session?: Session) {
    const stopped = session?.capture?.stop()
    await Promise.all([stopped?.catch(logHeldCapture), session?.client?.close()])
  }

  #setStatus(status: TazuRecorderStatus) {
    tazuLog('status_changed', { from: this.#status, to: status })
    this.#status = status
    this.events.onStatusChange(status)
  }
}

const logHeldCapture = (error: unknown) => console.error('[Tazu] The capture does not end:', error)
