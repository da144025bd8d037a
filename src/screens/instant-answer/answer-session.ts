import { until, useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { computed, type Ref, ref, watch } from 'vue'
import { socketAddress } from '@/common/speech-cloud-config'
import type {
  TazuError,
  TazuIpcResult,
  TazuLanguage,
  TazuRecorderStatus,
} from '@/shell/bridge/contract'
import { holdOwner } from '../foundation/belongings'
import { desktopBridge } from '../foundation/bridge'
import { isOffline } from '../foundation/failure'
import { useLatestOnly } from '../foundation/latest-only'
import { useI18nMessageGlobal } from '../foundation/locales'
import { installDriver } from '../foundation/sound-driver'
import { toast, untilClosed } from '../foundation/toast'
import { createInterviewSession } from './api'
import { diagnosticLog } from './diagnostic-log'
import { interruptAnswers, noteAnswer, noteChunk, noteSpeech, type TazuQaItem } from './questions'

/** Without a voice for this long, a session is paused. */
const EMPTY_TIMEOUT_MS = 600_000
/** The computer's sound. */
const SYSTEM_SOUND = 1
/** Errors after which nothing reaches the service, whatever they say themselves. */
const CONNECTION_ERRORS = ['WS_ERROR', 'WS_CLOSED', 'RECORDING_FAILED']

export interface RecordingOptions {
  language: TazuLanguage
  outputDevice: string
}

const { tazu } = desktopBridge ?? {}
const { globalLocaleMsg } = useI18nMessageGlobal()
const text = (key: string) => globalLocaleMsg(`tazu.${key}`)

/** What the shell answers; a shell that doesn't has not done it. */
async function resultOf(answer?: Promise<TazuIpcResult>): Promise<TazuIpcResult> {
  try {
    const result = (await answer) ?? { success: false }
    if (!result.success) console.error('[Tazu]', result.error)
    return result
  } catch (error) {
    console.error('[Tazu]', error)
    return { success: false }
  }
}

const succeeds = async (answer?: Promise<TazuIpcResult>) => (await resultOf(answer)).success

/** One session of questions and answers; the shell's recorder has the last word on its status. */
export function useAnswerSession(profileId: Readonly<Ref<string>>) {
  const status = ref<TazuRecorderStatus>('idle')
  const recordedSeconds = ref(0)
  const sessionId = ref('')
  const currentPartialText = ref('')
  const qaList = ref<TazuQaItem[]>([])
  const errorMessage = ref('')
  const abnormalStatus = ref<'network' | 'empty'>()
  /** Of the last session that was made. */
  const currentRecordingOptions = ref<RecordingOptions>()
  const isStarting = ref(false)
  /** The shell has a session. After a start that failed the status is "paused" without one. */
  const isLive = ref(false)
  /** The service has answered in this session: without that it can't keep anything of it. */
  let hasReachedService = false
  const hasReceivedVoice = ref(false)
  /** The end of the last session, which the service may confirm long after the sound is let go of. */
  let ending: Promise<TazuIpcResult> | undefined
  const starts = useLatestOnly()

  const isRecording = computed(() => status.value === 'recording')
  const isPaused = computed(() => status.value === 'paused')
  const isAnswerGenerating = computed(() => qaList.value.some(item => item.status === 'streaming'))

  /** Answers whether a session has begun. */
  async function startRecording(options: RecordingOptions) {
    diagnosticLog('renderer_start_requested', { status: status.value, language: options.language })
    if (isRecording.value || isStarting.value) return false
    if (!options.outputDevice) {
      toast.warning(text('selectDeviceFirst'))
      return false
    }
    const turn = starts.begin()
    isStarting.value = true
    try {
      await installDriver()
      const language = options.language === 'en' ? 'en-US' : 'zh-CN'
      const session = await createInterviewSession(
        { language, profileId: profileId.value },
        turn.signal,
      )
      if (!turn.isLatest) return false
      currentRecordingOptions.value = options
      const started = await tazu?.start({
        ...options,
        recordType: SYSTEM_SOUND,
        wsUrl: socketAddress('API_WS_BASE_URL', session.wsPath),
        sessionId: session.sessionId,
      })
      if (!started?.success) throw new Error(started?.error || text('startRecordingFailed'))
      if (!turn.isLatest) {
        // Whoever has ended it in the meantime could not know of it yet.
        await succeeds(tazu?.stop())
        return false
      }
      begin(session.sessionId)
      return true
    } catch (error) {
      if (turn.isLatest) noteFailedStart(error)
      return false
    } finally {
      if (turn.isLatest) isStarting.value = false
    }
  }

  function begin(id: string) {
    sessionId.value = id
    recordedSeconds.value = 0
    currentPartialText.value = ''
    qaList.value = []
    errorMessage.value = ''
    abnormalStatus.value = undefined
    hasReachedService = false
    hasReceivedVoice.value = false
    isLive.value = true
    status.value = 'recording'
    diagnosticLog('renderer_start_success', { sessionId: id })
  }

  function noteFailedStart(error: unknown) {
    const message = (error instanceof Error && error.message) || text('startRecordingFailed')
    diagnosticLog('renderer_start_failed', { message })
    isLive.value = false
    status.value = 'paused'
    abnormalStatus.value = 'network'
    errorMessage.value = message
    toast.error(text('startRecordingFailed'))
  }

  /** Shows at once; a pause that fails is told by the shell. */
  async function pauseRecording() {
    if (!isRecording.value) return
    status.value = 'paused'
    diagnosticLog('renderer_pause_requested', { recordedSeconds: recordedSeconds.value })
    if (!(await succeeds(tazu?.pause()))) notePauseFailure()
  }

  function notePauseFailure() {
    if (isLive.value) status.value = 'recording'
    toast.error(text('pauseRecordingFailed'))
  }

  const isResuming = ref(false)

  async function resumeRecording() {
    diagnosticLog('renderer_resume_requested', { status: status.value })
    if (!isLive.value || !isPaused.value || isResuming.value) return
    if (isOffline()) return
    isResuming.value = true
    const isResumed = await succeeds(tazu?.resume())
    isResuming.value = false
    // It may have been ended while it was connecting.
    if (!isLive.value) return
    if (!isResumed) {
      diagnosticLog('renderer_resume_failed', { message: errorMessage.value })
      toast.error(text('resumeRecordingFailed'))
      return
    }
    status.value = 'recording'
    errorMessage.value = ''
    abnormalStatus.value = undefined
    diagnosticLog('renderer_resume_success')
  }

  /**
   * Settles when the sound is let go of: what is still on its way to the service needs no page. Answers
   * whether the session, if there was one, has ended; tells the user if not.
   */
  async function stopRecording() {
    starts.cancel()
    isStarting.value = false
    if (!isLive.value) {
      if (isPaused.value) status.value = 'stopped'
      return true
    }
    const ended = sessionId.value
    ending = resultOf(tazu?.stop())
    const isSilent = until(isLive).toBe(false)
    const { success } = await Promise.race([ending, isSilent.then(() => ({ success: true }))])
    if (!success) toast.error(text('stopRecordingFailed'))
    else if (sessionId.value === ended) end()
    return success
  }

  /** Tells the user what the service has of the session that has just ended, once that is known. */
  async function announceEnd() {
    const isSameOwner = holdOwner()
    const mayBeSaved = hasReachedService
    const isSaved = (await ending)?.isSaved
    if (!isSameOwner()) return
    if (isSaved) toast.success(text('recordSavedToHistory'))
    else toast.error(text(mayBeSaved ? 'saveUnconfirmed' : 'saveContentFailed'), untilClosed)
  }

  function end() {
    isLive.value = false
    status.value = 'stopped'
    interruptAnswers(qaList.value)
  }

  async function cancelAnswer(qaId: string) {
    const isTold = await succeeds(tazu?.cancelAnswer({ qaId, reason: 'user_stop' }))
    if (!isTold) toast.error(text('cancelAnswerFailed'))
  }

  async function changeLanguage(language: TazuLanguage) {
    if (!(await succeeds(tazu?.changeLanguage({ language }))))
      toast.error(text('changeLanguageFailed'))
  }

  function resetSession() {
    starts.cancel()
    isStarting.value = false
    isLive.value = false
    status.value = 'idle'
    recordedSeconds.value = 0
    currentPartialText.value = ''
    qaList.value = []
    sessionId.value = ''
    errorMessage.value = ''
    abnormalStatus.value = undefined
  }

  const ticking = useIntervalFn(() => recordedSeconds.value++, 1000, { immediate: false })
  watch(isRecording, running => (running ? ticking.resume() : ticking.pause()), { flush: 'sync' })

  const silence = useTimeoutFn(
    () => {
      abnormalStatus.value = 'empty'
      void pauseRecording()
    },
    EMPTY_TIMEOUT_MS,
    { immediate: false },
  )
  watch(
    () => isRecording.value && !hasReceivedVoice.value,
    isWaiting => (isWaiting ? silence.start() : silence.stop()),
    { flush: 'sync' },
  )

  function noteError(error: TazuError) {
    diagnosticLog('renderer_error', error)
    if (!isLive.value) return
    errorMessage.value = error.message
    if (error.code === 'PAUSE_FAILED') return notePauseFailure()
    if (!error.fatal && !CONNECTION_ERRORS.includes(error.code)) return
    abnormalStatus.value = 'network'
    interruptAnswers(qaList.value)
    toast.warning(text('networkWarningRetry'))
    void pauseRecording()
  }

  const answerOf = (qaId: string) => qaList.value.findLast(item => item.qaId === qaId)
  /** A session that has ended here changes nothing any more, though its last events may still come. */
  const whileLive =
    <Event>(follow: (event: Event) => void) =>
    (event: Event) => {
      if (isLive.value) follow(event)
    }

  tazu?.onStatusChanged(
    whileLive(next => {
      if (next === 'stopped' || next === 'idle') end()
      else status.value = next
    }),
  )
  tazu?.onSessionStarted(event => {
    hasReachedService = true
    diagnosticLog('renderer_session_started', event)
  })
  tazu?.onAsrPartial(
    whileLive(speech => {
      currentPartialText.value = speech.text
      hasReceivedVoice.value = true
      noteSpeech(qaList.value, speech)
    }),
  )
  tazu?.onTranscription(
    whileLive(speech => {
      currentPartialText.value = ''
      noteSpeech(qaList.value, speech)
    }),
  )
  tazu?.onAnswerStart(whileLive(answer => noteAnswer(qaList.value, answer)))
  tazu?.onAnswerChunk(
    whileLive(({ qaId, delta }) => {
      const item = answerOf(qaId)
      if (item) noteChunk(item, delta)
    }),
  )
  tazu?.onAnswerDone(
    whileLive(({ qaId, answer }) => {
      const item = answerOf(qaId)
      if (item) Object.assign(item, { answer, status: 'completed' })
    }),
  )
  tazu?.onAnswerCancelled(
    whileLive(({ qaId, reason }) => {
      const item = answerOf(qaId)
      if (item) Object.assign(item, { status: 'cancelled', cancelReason: reason })
    }),
  )
  tazu?.onSessionEnded(whileLive(() => void stopRecording()))
  tazu?.onError(noteError)

  return {
    status,
    recordedSeconds,
    sessionId,
    currentPartialText,
    qaList,
    errorMessage,
    abnormalStatus,
    currentRecordingOptions,
    isStarting,
    isResuming,
    isLive,
    isRecording,
    isPaused,
    hasPartialText: computed(() => currentPartialText.value !== ''),
    hasQA: computed(() => qaList.value.length > 0),
    isAnswerGenerating,
    startRecording,
    pauseRecording,
    resumeRecording,
    stopRecording,
    announceEnd,
    cancelAnswer,
    changeLanguage,
    resetSession,
  }
}
