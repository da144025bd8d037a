/*
 * Keeps the state of a realtime interpretation for the main window and the floating subtitle
 * window, and passes the user's orders to the shell's recorder. An order usually sets the status
 * at once; the recorder's events then confirm or correct it and bring words, errors and ids. The
 * runtime state, the form and the subtitle style are shared between the windows, while counting
 * and following the settings are left to the main one. A start waits several times, so it holds a
 * turn that a stop or a newer start makes stale.
 */
import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef, toRef, watch } from 'vue'
import type {
  Paragraph,
  ParagraphsChange,
  RecorderError,
  RecorderStatus,
  SimultaneousStatus,
  SiRuntimeState,
} from '@/shell/bridge/contract'
import { holdLogin } from '../foundation/belongings'
import { desktopBridge } from '../foundation/bridge'
import { formatSeconds } from '../foundation/format'
import { type Turn, useLatestOnly } from '../foundation/latest-only'
import { useI18nMessageGlobal } from '../foundation/locales'
import { toast, untilClosed } from '../foundation/toast'
import { useUserStore } from '../foundation/user-store'
import { buildLangOptions, useLanguagePair } from './languages'
import { describeRecorderFailure } from './recorder-failure'
import { captureOf, startRecorder } from './recorder-start'
import { useRecordingTime } from './recording-time'
import { shareState } from './shared-state'
import { followSource } from './source-choice'
import { loadForm, loadSubtitle, storeSettings } from './stored-settings'
import {
  applyOpacity,
  BG_COLOR_OPTIONS,
  DEFAULT_SUBTITLE,
  findBackground,
} from './style/subtitle-style'

/** The floating subtitle window mirrors the main window, which starts the recorder and counts. */
const isFloatingWindow = location.pathname.includes('floating-subtitle')

const STATUS_OF: Record<RecorderStatus, SimultaneousStatus> = {
  idle: 'idle',
  recording: 'running',
  paused: 'paused',
}

/**
 * Outside the desktop shell both are undefined: orders are skipped, and a start succeeds without a
 * recorder.
 */
const { recorder, si } = desktopBridge ?? {}

/** Gives the very same list where nothing has changed, so that nothing is drawn again. */
function withChange(known: Paragraph[], { from, paragraphs }: ParagraphsChange) {
  if (from === known.length && paragraphs.length === 0) return known
  // With five known paragraphs, a change from 3 with two new ones keeps the first three and
  // replaces the rest; a change from 3 with none cuts the list to three.
  return [...known.slice(0, from), ...paragraphs]
}

/** Realtime interpretation as this window knows it; the shell's recorder has the last word. */
export const useSimultaneousInterpretationStore = defineStore('simultaneous-interpretation', () => {
  const form = reactive(loadForm())
  const subtitle = reactive(loadSubtitle())
  const runtime = reactive<SiRuntimeState>({
    status: 'idle',
    recordedSeconds: 0,
    networkErrorMsg: '',
    isAutoPaused: false,
  })
  // A reference into runtime, not a copy: what is written here is at once part of the shared
  // state.
  const status = toRef(runtime, 'status')
  const networkErrorMsg = toRef(runtime, 'networkErrorMsg')

  const recordingStatus = ref<RecorderStatus>('idle')
  const recordingError = shallowRef<RecorderError | null>(null)
  const sourceParagraphs = shallowRef<Paragraph[]>([])
  const targetParagraphs = shallowRef<Paragraph[]>([])
  const recordId = ref('')
  const audioDevices = shallowRef({ input: [] as string[], output: [] as string[], current: '' })

  // A request is pending while the two counters differ. Two requests in a row give 2 against 0,
  // and one consumption settles both by setting the other to 2.
  const autoStartRequestId = ref(0)
  const consumedRequestId = ref(0)
  const onAutoPause = shallowRef<(() => void) | null>(null)
  const onNetworkError = shallowRef<((message: string) => void) | null>(null)

  const starts = useLatestOnly()
  /** Whether the login is still the one with which the last recording began. */
  let isRecordingLogin = () => useUserStore().isLoggedIn
  /** Whoever has signed in since then isn't told how it ended. */
  const isForAnother = () => useUserStore().isLoggedIn && !isRecordingLogin()
  // Covers the time in which the recorder is being started and the status doesn't yet say
  // 'running'.
  const isStarting = ref(false)

  // Begins from 'idle' or goes on from 'paused'; a call while one is running or starting does
  // nothing.
  async function start() {
    if (status.value === 'running' || isStarting.value) return
    // Read before the wait, because followRecorder may set the status to 'running' before the
    // start returns.
    const wasIdle = status.value === 'idle'
    const turn = starts.begin()
    isStarting.value = true
    // The floating window starts no recorder and only marks its own state as running.
    const isStarted = isFloatingWindow || (await startRecording(turn))
    // It was called off, and another one may have begun.
    if (!turn.isLatest) return
    isStarting.value = false
    if (!isStarted) return
    // Only a new recording begins at zero; one that was paused keeps its seconds.
    if (wasIdle) Object.assign(runtime, { recordedSeconds: 0, networkErrorMsg: '' })
    status.value = 'running'
  }

  // Resolves to true only if the recorder is really recording at the end. A failure is left in
  // recordingError instead of being thrown.
  async function startRecording(turn: Turn) {
    if (!recorder) return true
    isRecordingLogin = holdLogin()
    recordingError.value = null
    // First, so that no microphone is chosen, and the capture begun anew, when it has just started.
    await fetchMicDevices()
    // A rejection is turned into a RecorderError, so it takes the same way as a failure that
    // startRecorder returns. The callback lets it ask during its own waits whether this start is
    // still wanted.
    const failure = await startRecorder(recorder, form, () => turn.isLatest).catch(
      (error): RecorderError => ({ code: 'START_FAILED', message: String(error) }),
    )
    // An overtaken start must not overwrite the error of a newer one.
    if (turn.isLatest) recordingError.value = failure ?? null
    // It may have been paused or ended from elsewhere by now.
    return !failure && recordingStatus.value === 'recording'
  }

  function pause() {
    if (status.value !== 'running') return
    recorder?.pause()
    status.value = 'paused'
  }

  function resume() {
    if (status.value !== 'paused') return
    // While a network error is noted, a resume only repeats its message. The message goes when the
    // recorder reports 'recording' or the interpretation is stopped.
    if (networkErrorMsg.value) {
      onNetworkError.value?.(networkErrorMsg.value)
      return
    }
    recordingError.value = null
    recorder?.resume()
    status.value = 'running'
  }

  async function stop() {
    // The turn is cancelled first, so that a start which is still waiting can't set the status
    // back to 'running' afterwards.
    starts.cancel()
    // The system may still be asking for the microphone.
    isStarting.value = false
    // The order goes out before the status changes, but its reply is awaited only later: the
    // window shows 'idle' at once, and callers can still wait for the recorder.
    const stopped = recorder?.stop()
    Object.assign(runtime, { status: 'idle', networkErrorMsg: '' })
    try {
      await stopped
    } catch (error) {
      console.error('[si] The recorder did not answer the stop:', error)
    }
  }

  function followRecorder(next: RecorderStatus) {
    recordingStatus.value = next
    // A 'paused' is accepted only while running. If it arrives after stop has set 'idle', it would
    // otherwise bring the ended interpretation back as a paused one.
    if (next !== 'paused' || status.value === 'running') status.value = STATUS_OF[next]
    if (next === 'recording') {
      networkErrorMsg.value = ''
      recordingError.value = null
    }
    // The mark explains the present pause, so it goes with it.
    if (next !== 'paused') runtime.isAutoPaused = false
  }

  function announceRecord() {
    // Both windows hear the event, but only the main one shows the message.
    if (isFloatingWindow || isForAnother()) return
    const { globalLocaleMsg } = useI18nMessageGlobal()
    toast.success(globalLocaleMsg('simultaneousInterpretation.recordSaved'))
  }

  /** Whoever ends a recording after the login has run out learns of it only now. */
  function expirePastLogin() {
    // Never interrupts an interpretation that is going on, nor touches the login of somebody who
    // has signed in since.
    if (status.value === 'idle' && isRecordingLogin()) useUserStore().expire()
  }

  function announcePastFailure(error: RecorderError) {
    if (isFloatingWindow || isForAnother()) return
    if (error.cause === 'loginRefused') return expirePastLogin()
    const { globalLocaleMsg } = useI18nMessageGlobal()
    const isNetworkError = error.code === 'NETWORK_ERROR'
    const failure = isNetworkError
      ? globalLocaleMsg('common.networkErrorWarn')
      : describeRecorderFailure(error)
    // The failure concerns a recording the user may no longer be looking at, so the message stays
    // until it is closed.
    if (failure) toast.error(failure, untilClosed)
  }

  function noteFailure(error: RecorderError) {
    // An error of an ended recording must not show up as the state of the present one.
    if (error.isPast) return announcePastFailure(error)
    // The service may refuse every piece of the sound, which is one failure.
    const { code, detail } = recordingError.value ?? {}
    // Only a recognition error with the same detail is dropped; one with another detail is news.
    if (code === 'RECOGNITION_ERROR' && code === error.code && detail === error.detail) return
    recordingError.value = error
    if (!isFloatingWindow && error.cause === 'loginRefused' && status.value !== 'idle')
      useUserStore().expire()
    // The handler for network errors tells the user itself, so the console gets only the other
    // failures.
    if (error.code === 'NETWORK_ERROR') onNetworkError.value?.(error.message ?? '')
    else console.error('[si] The recorder failed:', error.code, error.message)
  }

  /** A page can begin while a recording goes on, and must not miss it. */
  async function pullRuntime() {
    const { runtime: shared } = (await si?.getState()) ?? {}
    // The recorder's own status replaces the one in the shared state, and a recorder that can't be
    // asked counts as idle.
    recordingStatus.value = (await recorder?.getStatus().catch(() => undefined)) ?? 'idle'
    return { ...shared, status: STATUS_OF[recordingStatus.value] }
  }

  async function refreshDevices() {
    if (!recorder) return
    try {
      const { input, output, currentInput } = await recorder.getDevices()
      audioDevices.value = {
        input: input?.deviceList ?? [],
        output: output?.deviceList ?? [],
        current: currentInput ?? '',
      }
    } catch (error) {
      // The lists from the last successful query stay in place.
      console.error('[si] The audio devices are unknown:', error)
    }
  }

  /** Lists the microphones anew. When the chosen one is gone, the system's own takes its place. */
  async function fetchMicDevices() {
    await refreshDevices()
    const { input, current } = audioDevices.value
    const source = form.audioSourceConfig
    if (input.includes(source.micDevice)) return
    // If the chosen microphone is gone and the lists hold B and C, the system's current C is
    // taken; if the current one isn't listed, B is; with an empty list the choice becomes empty.
    source.micDevice = input.includes(current) ? current : (input[0] ?? '')
  }

  function setBgColor(color: string) {
    subtitle.bgColor = color
    const preset = findBackground(color)
    // A colour outside the presets leaves the font colour as it was.
    if (preset) subtitle.fontColor = preset.fontColor
  }

  storeSettings(form, subtitle)

  const time = useRecordingTime({
    // The floating window never counts, since the seconds are shared and would otherwise be
    // counted twice.
    isRunning: () => !isFloatingWindow && status.value === 'running',
    onSecond: () => runtime.recordedSeconds++,
    onSilence() {
      pause()
      runtime.isAutoPaused = true
      onAutoPause.value?.()
    },
  })

  if (!isFloatingWindow) {
    // What is chosen during a pause counts from the resume on.
    const isRecording = () => status.value !== 'idle' || isStarting.value
    watch([() => form.sourceLang, () => form.targetLang], ([sourceLang, targetLang]) => {
      // A pause and a start under way count as recording too, so a change made then still reaches
      // the recorder.
      if (isRecording()) recorder?.switchLanguage({ sourceLang, targetLang })
    })
    followSource(
      () => form.audioSourceConfig,
      async source => {
        // With nothing recording there is no capture to switch, so the choice simply stands.
        // Otherwise the recorder's reply tells followSource whether it was taken.
        if (!recorder || !isRecording()) return true
        return (await recorder.switchAudioSource(captureOf(source))).success
      },
    )
    watch(status, next => desktopBridge?.tray.setSimultaneousStatus(next))
  }

  recorder?.onStatusChange(({ status }) => followRecorder(status))
  recorder?.onError(noteFailure)
  recorder?.onParagraphsUpdate(({ source, target }) => {
    sourceParagraphs.value = withChange(sourceParagraphs.value, source)
    targetParagraphs.value = withChange(targetParagraphs.value, target)
    // Each update counts as a sign of a voice, even one that only removes words.
    time.noteVoiceActivity()
    // Only new words prove that the recognition works again; an update that merely cuts the lists
    // leaves the error standing.
    const hasWords = source.paragraphs.length + target.paragraphs.length > 0
    if (hasWords && recordingError.value?.code === 'RECOGNITION_ERROR') recordingError.value = null
  })
  // Fetches what was said before this window began to listen, as a page may open in the middle of
  // a recording.
  recorder?.getParagraphs().then(
    ({ source, target }) => {
      sourceParagraphs.value = source
      targetParagraphs.value = target
    },
    error => console.error('[si] The words so far are unknown:', error),
  )
  recorder?.onRecordIdAssigned(assigned => {
    recordId.value = assigned.recordId
  })
  recorder?.onRecordSaved(announceRecord)
  if (isFloatingWindow) {
    recorder?.getError().then(
      error => {
        // An error that has arrived by event in the meantime is newer and is kept.
        recordingError.value ??= error ?? null
      },
      error => console.error('[si] What has gone wrong before is unknown:', error),
    )
  }

  if (si) shareState(si, { subtitle, form, runtime, pullRuntime, isFloatingWindow })

  // A colour of the user's own has no toolbar colours, so those of the first preset are used.
  const background = computed(() => findBackground(subtitle.bgColor) ?? BG_COLOR_OPTIONS[0])

  return {
    form,
    subtitle,
    status,
    recordedSeconds: toRef(runtime, 'recordedSeconds'),
    networkErrorMsg,
    isAutoPaused: toRef(runtime, 'isAutoPaused'),
    recordedDuration: computed(() => formatSeconds(runtime.recordedSeconds)),
    isStarting,
    recordingStatus,
    recordingError,
    audioDevices,
    sourceParagraphs,
    targetParagraphs,
    recordId,
    sourceLangOptions: computed(() => buildLangOptions(form.targetLang)),
    targetLangOptions: computed(() => buildLangOptions(form.sourceLang)),
    effectiveBgColor: computed(() =>
      applyOpacity(subtitle.bgColor, (100 - subtitle.bgOpacity) / 100),
    ),
    toolbarBgColor: computed(() => background.value.toolbarBg),
    toolbarFgColor: computed(() => background.value.toolbarColor),
    toolbarBtnBg: computed(() => background.value.toolbarBtnBg),
    toolbarBtnBgHover: computed(() => background.value.toolbarBtnBgHover),
    pendingAutoStart: computed(() => autoStartRequestId.value !== consumedRequestId.value),
    autoStartRequestId,
    onAutoPause,
    onNetworkError,
    start,
    pause,
    resume,
    stop,
    refreshDevices,
    fetchMicDevices,
    requestAutoStart: () => autoStartRequestId.value++,
    consumeAutoStart: () => {
      consumedRequestId.value = autoStartRequestId.value
    },
    ...useLanguagePair(form),
    setBgColor,
    // Writes into the existing object, because the storage and the other window follow this very
    // object and would lose a replaced one.
    resetSubtitle: () => Object.assign(subtitle, DEFAULT_SUBTITLE),
  }
})
