/**
 * Records the computer's sound and the microphone and has it interpreted. What changes a recording
 * runs one after another, so each step finds the recording as the one before has left it.
 */
import { createQueue } from '@/common/queue'
import { withDefaults } from '@/common/with-defaults'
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
import { type Failure, failureOf, refusal } from './recorder-failures'

interface RecorderEvents {
  onStatusChange?(status: RecorderStatus): void
  onError?(error: RecorderError): void
  onParagraphsUpdate?(snapshot: ParagraphSnapshot): void
  onRecordIdAssigned?(recordId: string): void
  onRecordSaved?(recordId: string): void
}

/** What belongs to one recording, from its start to its end. */
interface Recording {
  /** As they were chosen last. */
  options: RecorderStartOptions
  /** In which it is interpreted: those that are chosen during a pause count from its end on. */
  languages: Pick<RecorderStartOptions, 'sourceLang' | 'targetLang'>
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
  /** The recordings that have ended, and whose last words are still on their way to the service. */
  readonly #endings = new Set<Promise<void>>()
  readonly #inTurn = createQueue()

  initialize(events: RecorderEvents) {
    this.#events = events
  }

  getStatus() {
    return this.#status
  }

  async startRecording(options: RecorderStartOptions): Promise<RecorderResult> {
    if (this.#isStarting) return refusal({ message: '正在启动录音，请勿重复点击' })
    this.#isStarting = true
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

  /** Never fails. Settles when the service has the record, or never will; a new start doesn't wait for that. */
  async stopRecording() {
    this.#halt('idle')
    await this.#inTurn(() => this.#end())
    await Promise.all(this.#endings)
  }

  /** Changes what is captured, or will be after a pause; the record goes on. */
  switchAudioSource(recordType: AudioRecordType, inputDevice?: string): Promise<RecorderResult> {
    return this.#inTurn(async () => {
      const recording = this.#recording
      if (!recording) return SUCCESS
      const { options } = recording
      if (
        recordType === options.recordType &&
        (recordType === 1 || inputDevice === options.inputDevice)
      )
        return SUCCESS
      const obstacle = findObstacle(recordType)
      if (obstacle) {
        this.#events.onError?.({ code: obstacle.message, ...obstacle })
        return refusal(obstacle)
      }
      recording.options = { ...options, recordType, inputDevice, outputDevice: undefined }
      if (this.#status !== 'recording') return SUCCESS
      this.#stopCapture()
      try {
        this.#startCapture(recording)
      } catch (error) {
        // The choice counts all the same: whoever resumes can choose again.
        this.#fail('START_FAILED', error)
        this.#pause()
      }
      return SUCCESS
    })
  }

  /** Changes both languages; the record goes on with a new paragraph. */
  switchLanguage(sourceLang: string, targetLang: string) {
    return this.#inTurn(() => {
      const recording = this.#recording
      if (!recording) return
      const { client, options } = recording
      if (sourceLang === options.sourceLang && targetLang === options.targetLang) return
      recording.options = { ...options, sourceLang, targetLang }
      if (this.#status !== 'recording') return
      // The last words belong to the languages in which they were spoken.
      client?.pause()
      this.#reconnect(recording)
    })
  }

  /** Takes effect with the next frame. */
  updateParams({ auth, ...languages }: RecorderParams) {
    const recording = this.#recording
    if (!recording)
      return console.warn('[RecorderService] updateParams called while idle, ignoring')
    recording.options = withDefaults(recording.options, languages)
    recording.languages = withDefaults(recording.languages, languages)
    if (recording.auth) Object.assign(recording.auth, auth)
  }

  async #start(options: RecorderStartOptions): Promise<RecorderResult> {
    if (this.#status === 'recording') return refusal({ message: '已在录音中' })
    const obstacle = findObstacle(options.recordType)
    if (obstacle) return refusal(obstacle)
    // A page that has just been loaded again may not know of the record that it paused.
    if (this.#recording) this.#end()

    const { auth } = options
    const recording: Recording = { options, languages: options, auth: auth && { ...auth } }
    let code = 'START_FAILED'
    try {
      this.#startCapture(recording)
      recording.client = this.#createClient(recording)
      code = 'WEBSOCKET_START_FAILED'
      await recording.client?.start()
    } catch (error) {
      console.error('[RecorderService] startRecording failed:', error)
      this.#stopCapture()
      return this.#fail(code, error)
    }
    this.#recording = recording
    this.#setStatus('recording')
    return SUCCESS
  }

  #pause() {
    if (this.#status === 'recording') this.#halt('paused')
    if (this.#status === 'paused') this.#recording?.client?.pause()
  }

  #resume(): RecorderResult {
    const recording = this.#recording
    if (this.#status !== 'paused' || !recording) return refusal({ message: '无法恢复录音' })
    try {
      this.#startCapture(recording)
    } catch (error) {
      console.error('[RecorderService] resumeRecording failed:', error)
      const result = this.#fail('START_FAILED', error)
      // Pages that already show a running recording go back.
      this.#events.onStatusChange?.('paused')
      return result
    }
    this.#setStatus('recording')
    this.#reconnect(recording)
    return SUCCESS
  }

  /** Nobody waits for it: a pause or the end must not stand behind a service that is out of reach. */
  #reconnect(recording: Recording) {
    const { client, options } = recording
    recording.languages = options
    client?.resume().catch(error => console.warn('[RecorderService] resume failed:', error))
  }

  #end() {
    const client = this.#recording?.client
    this.#recording = undefined
    // A start that had to wait may have begun it only now.
    this.#halt('idle')
    if (!client) return
    const ending = client.stop().finally(() => this.#endings.delete(ending))
    this.#endings.add(ending)
  }

  /** Neither the microphone nor the windows wait for what the service is still to be told. */
  #halt(status: 'paused' | 'idle') {
    this.#stopCapture()
    this.#setStatus(status)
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
    this.#capture?.stop().catch(error => this.#fail('CAPTURE_NOT_STOPPED', error))
  }

  #createClient(recording: Recording) {
    const { options, auth } = recording
    if (!options.wsUrl || !auth) {
      console.log('[RecorderService] No socket configured: the sound is not interpreted')
      return
    }
    const client = new RealtimeWsClient()
    const isCurrent = () => this.#recording === recording
    client.initialize({
      wsUrl: options.wsUrl,
      getSourceLang: () => recording.languages.sourceLang,
      getTargetLang: () => recording.languages.targetLang,
      getAuth: () => auth,
      autoDirection: options.autoDirection,
      // The last words of a meeting that has ended must not open the next one.
      onParagraphsUpdate: snapshot => isCurrent() && this.#events.onParagraphsUpdate?.(snapshot),
      onRecordIdAssigned: recordId => isCurrent() && this.#events.onRecordIdAssigned?.(recordId),
      onRecordSaved: recordId => this.#events.onRecordSaved?.(recordId),
      onError: error => {
        // The failed end of a recording must not touch the next one.
        if (!isCurrent()) return this.#events.onError?.({ ...error, isPast: true })
        this.#events.onError?.(error)
        if (error.code === 'NETWORK_ERROR') void this.pauseRecording()
      },
    })
    return client
  }

  #setStatus(status: RecorderStatus) {
    if (status === this.#status) return
    this.#status = status
    this.#events.onStatusChange?.(status)
  }

  #fail(code: string, error: unknown) {
    const failure = failureOf(error)
    this.#events.onError?.({ code, ...failure })
    return refusal(failure)
  }
}

const SUCCESS: RecorderResult = { success: true }

/** What the user has to allow or install before this can be captured. */
function findObstacle(recordType: AudioRecordType): Failure | undefined {
  if (!isCaptureAvailable()) return { message: '录音服务未初始化', cause: 'moduleMissing' }
  const devices = soundDevices()
  if (recordType !== 2 && !devices.checkVirtualDriver().installed)
    return { message: 'DRIVER_NOT_INSTALLED', cause: 'driverMissing' }
  if (recordType !== 1 && devices.checkMicPermission() !== 3)
    return { message: 'MIC_PERMISSION_DENIED', cause: 'microphoneForbidden' }
}

let service: RecorderService | undefined

/** The one recorder of the application. */
export function getRecorderService() {
  service ??= new RecorderService()
  return service
}
