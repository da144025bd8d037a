/**
 * Records the computer's sound and the microphone and has it interpreted. What changes a recording
 * runs one after another, so each step finds the recording as the one before has left it.
 */
import { messageOf } from '@/common/error-message'
import { createQueue } from '@/common/queue'
import type {
  AudioRecordType,
  ParagraphSnapshot,
  RecorderError,
  RecorderParams,
  RecorderResult,
  RecorderStartOptions,
  RecorderStatus,
  ServiceAuth,
} from '../bridge/contract'
import { type Capture, isCaptureAvailable, soundDevices, startCapture } from '../sound-capture'
import { RealtimeWsClient } from './realtime-ws-client'

export interface RecorderEvents {
  onStatusChange?(status: RecorderStatus): void
  onError?(error: RecorderError): void
  onParagraphsUpdate?(snapshot: ParagraphSnapshot): void
  onRecordIdAssigned?(recordId: string): void
}

/** What belongs to one recording, from its start to its end. */
interface Recording {
  options: RecorderStartOptions
  sourceLang: string
  targetLang: string
  /** Both absent when the sound isn't interpreted. */
  auth?: ServiceAuth
  client?: RealtimeWsClient
}

export class RecorderService {
  #capture: Capture | undefined
  #events: RecorderEvents = {}
  #status: RecorderStatus = 'idle'
  #recording: Recording | undefined
  #isStarting = false
  #stopping: Promise<void> | undefined
  readonly #inTurn = createQueue()

  initialize(events: RecorderEvents) {
    this.#events = events
  }

  getStatus() {
    return this.#status
  }

  /** A record is open, or its end is still on the way to the service. */
  isBusy() {
    return this.#recording !== undefined || this.#stopping !== undefined
  }

  async startRecording(options: RecorderStartOptions): Promise<RecorderResult> {
    if (this.#isStarting) return refusal('正在启动录音，请勿重复点击')
    this.#isStarting = true
    // A stop that comes after this start has to end it, not share the stop before.
    this.#stopping = undefined
    try {
      return await this.#inTurn(() => this.#start(options))
    } finally {
      this.#isStarting = false
    }
  }

  async pauseRecording() {
    if (this.#status === 'recording') this.#halt('paused')
    await this.#inTurn(() => this.#pause())
  }

  resumeRecording(): Promise<RecorderResult> {
    return this.#inTurn(() => this.#resume())
  }

  /** Never fails; calls in a row share one stop. */
  stopRecording() {
    this.#halt('idle')
    if (this.#stopping) return this.#stopping
    const stopping = this.#inTurn(() => this.#stop()).finally(() => {
      if (this.#stopping === stopping) this.#stopping = undefined
    })
    this.#stopping = stopping
    return stopping
  }

  /** Changes what is captured; the record goes on. */
  switchAudioSource(recordType: AudioRecordType, inputDevice?: string) {
    return this.#inTurn(async () => {
      const recording = this.#recording
      if (this.#status !== 'recording' || !recording) return
      const obstacle = this.#findObstacle(recordType)
      if (obstacle) return this.#raise(obstacle, obstacle)
      this.#stopCapture()
      recording.options = { ...recording.options, recordType, inputDevice, outputDevice: undefined }
      try {
        this.#startCapture(recording)
      } catch (error) {
        this.#raise('START_FAILED', error)
        await this.#pause()
      }
    })
  }

  /** Changes both languages; the record goes on with a new paragraph. */
  switchLanguage(sourceLang: string, targetLang: string) {
    return this.#inTurn(async () => {
      const { client } = this.#recording ?? {}
      if (this.#status !== 'recording' || !client) return
      Object.assign(this.#recording!, { sourceLang, targetLang })
      client.forceSegmentation()
      await client.pause()
      this.#reconnect(client)
    }).catch(error => console.warn('[RecorderService] switchLanguage failed:', error))
  }

  /** Takes effect with the next frame. */
  updateParams({ sourceLang, targetLang, auth }: RecorderParams) {
    const recording = this.#recording
    if (!recording)
      return console.warn('[RecorderService] updateParams called while idle, ignoring')
    recording.sourceLang = sourceLang ?? recording.sourceLang
    recording.targetLang = targetLang ?? recording.targetLang
    if (recording.auth) Object.assign(recording.auth, auth)
  }

  /** For the end of the process, which doesn't wait. */
  cleanup() {
    this.#stopCapture()
    this.#recording?.client
      ?.stop('fatal')
      .catch(error => console.warn('[RecorderService] stop on cleanup failed:', error))
    this.#recording = undefined
  }

  async #start(options: RecorderStartOptions): Promise<RecorderResult> {
    if (this.#status === 'recording') return refusal('已在录音中')
    const obstacle = this.#findObstacle(options.recordType)
    if (obstacle) return refusal(obstacle)
    // A page that has just been loaded again may not know of the record that it paused.
    if (this.#recording) await this.#stop()

    const { sourceLang, targetLang, auth } = options
    const recording: Recording = { options, sourceLang, targetLang, auth: auth && { ...auth } }
    let code = 'START_FAILED'
    try {
      this.#startCapture(recording)
      recording.client = this.#createClient(recording)
      code = 'WEBSOCKET_START_FAILED'
      await recording.client?.start()
    } catch (error) {
      console.error('[RecorderService] startRecording failed:', error)
      this.#stopCapture()
      this.#raise(code, error)
      return refusal(messageOf(error))
    }
    this.#recording = recording
    this.#setStatus('recording')
    return { success: true }
  }

  async #pause() {
    if (this.#status === 'recording') this.#halt('paused')
    if (this.#status !== 'paused') return
    await this.#recording?.client
      ?.pause()
      .catch(error => console.warn('[RecorderService] pause failed:', error))
  }

  async #resume(): Promise<RecorderResult> {
    const recording = this.#recording
    if (this.#status !== 'paused' || !recording) return refusal('无法恢复录音')
    try {
      this.#startCapture(recording)
    } catch (error) {
      console.error('[RecorderService] resumeRecording failed:', error)
      this.#stopCapture()
      this.#raise('START_FAILED', error)
      // Pages that already show a running recording go back.
      this.#events.onStatusChange?.('paused')
      return refusal(messageOf(error))
    }
    this.#setStatus('recording')
    if (recording.client) this.#reconnect(recording.client)
    return { success: true }
  }

  /** Nobody waits for it: a pause or the end must not stand behind a service that is out of reach. */
  #reconnect(client: RealtimeWsClient) {
    // A client that was still connecting when the pause came has gone on by itself.
    if (client.getStatus() !== 'paused') return
    client.resume().catch(error => console.warn('[RecorderService] resume failed:', error))
  }

  async #stop() {
    const recording = this.#recording
    this.#recording = undefined
    // A start that had to wait may have begun it only now.
    this.#halt('idle')
    await recording?.client
      ?.stop('user-end')
      .catch(error => console.warn('[RecorderService] stop failed:', error))
  }

  /** Neither the microphone nor the windows wait for what the service is still to be told. */
  #halt(status: 'paused' | 'idle') {
    this.#stopCapture()
    this.#setStatus(status)
  }

  /** What the user has to allow or install before this can be captured. */
  #findObstacle(recordType: AudioRecordType) {
    if (!isCaptureAvailable()) return '录音服务未初始化'
    const devices = soundDevices()
    if (recordType !== 2 && !devices.checkVirtualDriver().installed) return 'DRIVER_NOT_INSTALLED'
    if (recordType !== 1 && devices.checkMicPermission() !== 3) return 'MIC_PERMISSION_DENIED'
  }

  #startCapture(recording: Recording) {
    const { recordType, inputDevice, outputDevice } = recording.options
    const devices = soundDevices()
    const source = {
      recordType,
      inputDevice: devices.pickInputDevice(inputDevice),
      outputDevice: outputDevice ?? devices.pickDefaultOutputDevice(),
    }
    this.#capture = startCapture(source, pcm => recording.client?.sendAudio(pcm))
  }

  /** Again also tries again to end a capture that didn't. */
  #stopCapture() {
    this.#capture?.stop().catch(error => this.#raise('CAPTURE_NOT_STOPPED', error))
  }

  #createClient(recording: Recording) {
    const { options, auth } = recording
    if (!options.wsUrl || !auth) {
      console.log('[RecorderService] No socket configured: the sound is not interpreted')
      return
    }
    const client = new RealtimeWsClient()
    client.initialize({
      wsUrl: options.wsUrl,
      getSourceLang: () => recording.sourceLang,
      getTargetLang: () => recording.targetLang,
      getAuth: () => auth,
      autoDirection: options.autoDirection,
      onParagraphsUpdate: snapshot => this.#events.onParagraphsUpdate?.(snapshot),
      onRecordIdAssigned: recordId => this.#events.onRecordIdAssigned?.(recordId),
      onError: error => {
        this.#events.onError?.(error)
        // The failed end of a recording must not pause the next one.
        if (error.code === 'NETWORK_ERROR' && this.#recording === recording)
          void this.pauseRecording()
      },
    })
    return client
  }

  #setStatus(status: RecorderStatus) {
    if (status === this.#status) return
    this.#status = status
    this.#events.onStatusChange?.(status)
  }

  #raise(code: string, cause: unknown) {
    this.#events.onError?.({ code, message: messageOf(cause) })
  }
}

const refusal = (error: string): RecorderResult => ({ success: false, error })

let service: RecorderService | undefined

/** The one recorder of the application. */
export function getRecorderService() {
  service ??= new RecorderService()
  return service
}
