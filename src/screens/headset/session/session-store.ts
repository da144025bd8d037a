/*
 * Mirrors the shell's interpretation session in a snapshot and sends the user's commands to it.
 * Two streams feed the snapshot: events through handleEvent and the replies to commands through
 * applySnapshot, which may arrive out of step, so transcript revisions decide which words stay.
 * initialize must have subscribed before events are seen; start sees to that itself. Commands pass
 * through command, which counts them and turns failures into results. Language choices reach the
 * session through followLanguageChoice, which uses sessionId to drop changes meant for an earlier
 * one.
 */
import { until } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { createQueue } from '@/common/queue'
import type {
  AiSimulCommandResult,
  AiSimulDisplayMode,
  AiSimulEndReason,
  AiSimulError,
  AiSimulLanguageUpdate,
  AiSimulListening,
  AiSimulListeningMode,
  AiSimulSessionEvent,
  AiSimulSnapshot,
} from '@/shell/bridge/contract'
import { holdLogin } from '../../foundation/belongings'
import { describeFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import { useUserStore } from '../../foundation/user-store'
import { queryAiSimulTimeLimit } from '../api'
import { useEngine } from '../engine'
import { isChineseWithEnglish } from '../languages/groups'
import { useAiSimulLanguageListStore } from '../languages/language-list-store'
import { createCatchUp } from './catch-up'
import { announceError, announceHistory, describeError, LOGIN_EXPIRED } from './failures'
import { useGreeting } from './greeting'
import { followLanguageChoice } from './language-switch'
import {
  applyTranscriptPatch,
  type EndedEvent,
  idleSnapshot,
  shownSide,
  withStatus,
} from './snapshot'
import { useVoiceClone } from './voice-clone'

/** The code of a start that was called off, which is nothing to tell the user. */
export const CALLED_OFF = 'calledOff'

/** The AI interpretation that runs in the shell, as the main window knows it. */
export const useAiSimulSessionStore = defineStore('ai-simultaneous-interpretation-session', () => {
  const languages = useAiSimulLanguageListStore()
  const { greetingEnabled, greetingFor } = useGreeting()
  const voiceClone = useVoiceClone()

  const snapshot = shallowRef(idleSnapshot())
  // A count and not a flag, because commands may overlap: loading ends with the last of them.
  const commandsRunning = ref(0)
  const isStarting = ref(false)
  const displayLanguage = ref<AiSimulDisplayMode>('bilingual')
  const displayContent = ref<AiSimulDisplayMode>('bilingual')
  const playingTurnIds = shallowRef<string[]>([])
  const lastEndedEvent = shallowRef<EndedEvent>()
  /** Unlike the snapshot's last error, which every reply repeats, this changes with each error. */
  const lastErrorEvent = shallowRef<AiSimulError>()
  const floatingWindowVisible = ref(false)
  const listeningSettingsRequested = ref(false)

  /** Another one for each session. */
  let sessionId = {}

  /** Edited in place: after hours a new word must not draw all that was said before. */
  const allItems = () => shallowReactive(snapshot.value.transcriptItems)

  const isIdle = () => snapshot.value.status === 'idle'

  const transcript = createCatchUp({
    async fetch() {
      const { transcriptItems, transcriptRevision } = await useEngine().getSnapshot()
      // Patches may have been applied while the request was under way. With revision 7 shown, a
      // reply of revision 6 is dropped, and the catch-up asks again if more is required.
      if (transcriptRevision < snapshot.value.transcriptRevision) return
      snapshot.value = { ...snapshot.value, transcriptItems, transcriptRevision }
    },
    revision: () => snapshot.value.transcriptRevision,
    isActive: () => !isIdle(),
  })

  // Takes over the pulled state but never steps back in the transcript: with revision 12 shown and
  // 10 pulled, status and settings are replaced while items and revision 12 stay.
  function applySnapshot(pulled: AiSimulSnapshot) {
    const { transcriptRevision, transcriptItems, listening } = snapshot.value
    if (pulled.status === 'idle') {
      // What the user chose for the next session is known here alone.
      snapshot.value = isIdle() ? { ...pulled, listening } : pulled
    } else if (pulled.transcriptRevision <= transcriptRevision) {
      snapshot.value = { ...pulled, transcriptRevision, transcriptItems }
    } else {
      snapshot.value = pulled
    }
  }

  let unsubscribe: (() => void) | undefined
  let initialization: Promise<void> | undefined

  /** Follows the session from here on; later calls only ask how it stands. */
  async function initialize() {
    // unsubscribe is set only once the first snapshot has arrived. Until then, callers share the
    // promise below.
    if (unsubscribe) return applySnapshot(await useEngine().getSnapshot())
    // Cleared after success and failure alike, so that a failed attempt can be repeated.
    initialization ??= follow().finally(() => {
      initialization = undefined
    })
    return initialization
  }

  async function follow() {
    const engine = useEngine()
    // Subscribes before asking for the snapshot, so that no event falls between the two. If the
    // request fails, the subscription is given back.
    const stop = engine.onEvent(handleEvent)
    try {
      applySnapshot(await engine.getSnapshot())
      unsubscribe = stop
    } catch (error) {
      stop()
      throw error
    }
  }

  // The snapshot stays as it was; a later initialize subscribes again.
  function dispose() {
    unsubscribe?.()
    unsubscribe = undefined
    transcript.forget()
  }

  /** Told when the login with which the session began is refused. */
  let isSessionLogin = () => true
  // Set by an error event while the session may still be ending, and acted on with the status
  // event that leaves it idle.
  let logoutAfterEnd = false

  // After a start from here, isSessionLogin is the check that start took from holdLogin, so a
  // refusal meant for that login does not expire another.
  function expireLogin() {
    logoutAfterEnd = false
    if (isSessionLogin()) useUserStore().expire()
  }

  function handleEvent(event: AiSimulSessionEvent) {
    switch (event.type) {
      case 'status':
        // No turn stays marked as playing once the session leaves running.
        if (event.status !== 'running') playingTurnIds.value = []
        snapshot.value = withStatus(snapshot.value, event)
        if (isIdle() && logoutAfterEnd) expireLogin()
        break
      case 'transcriptPatch':
        applyPatch(event)
        break
      case 'playback':
        followPlayback(event)
        break
      case 'error':
        snapshot.value = { ...snapshot.value, lastError: event.error }
        lastErrorEvent.value = event.error
        // The failed command tells of it itself.
        if (commandsRunning.value === 0) announceError(event.error, snapshot.value.pauseCause)
        if (event.error.code === LOGIN_EXPIRED) logoutAfterEnd = true
        break
      case 'floatingWindow':
        floatingWindowVisible.value = event.visible
        break
      case 'mainWindowAction':
        listeningSettingsRequested.value = true
        break
      case 'ended':
        noteEnd(event)
        break
    }
  }

  function applyPatch(patch: Extract<AiSimulSessionEvent, { type: 'transcriptPatch' }>) {
    const { transcriptRevision } = snapshot.value
    if (patch.revision <= transcriptRevision) return
    // The patch builds on a revision that is not shown. At revision 5, a patch from 5 to 6 is
    // applied, one from 7 to 8 makes the catch-up fetch until 8, and one that ends at 5 is dropped
    // above.
    if (patch.baseRevision !== transcriptRevision) return transcript.reach(patch.revision)
    applyTranscriptPatch(allItems(), patch)
    // Written into the object inside a shallowRef, which triggers nothing; the edit of the
    // reactive items is what redraws.
    snapshot.value.transcriptRevision = patch.revision
  }

  function followPlayback({ turnId, playing }: Extract<AiSimulSessionEvent, { type: 'playback' }>) {
    // Taking the id out first keeps a repeated start from listing it twice. The result is a new
    // array, as a shallowRef reacts only to replacement.
    const others = playingTurnIds.value.filter(id => id !== turnId)
    playingTurnIds.value = playing && turnId ? [...others, turnId] : others
  }

  function noteEnd(event: EndedEvent) {
    transcript.forget()
    // Language changes still queued compare this object and give up when it is another one.
    sessionId = {}
    lastEndedEvent.value = event
    playingTurnIds.value = []
    snapshot.value = idleSnapshot()
    // Whoever ends a session otherwise tells what has become of it.
    if (event.reason === 'meetingDisconnected') announceHistory(event.historySaveStatus)
  }

  // Does not reject when run fails: the failure becomes a refused result with the code
  // rendererError. The reply's snapshot is applied even when the command was refused, since it
  // tells how the session stands.
  async function command(run: () => Promise<AiSimulCommandResult>): Promise<AiSimulCommandResult> {
    commandsRunning.value++
    try {
      const result = await run()
      applySnapshot(result.snapshot)
      if (result.ok) return result
      const { error } = result
      // No session is left whose end could trigger the sign-out, so it happens here.
      if (error.code === LOGIN_EXPIRED && result.snapshot.status === 'idle') expireLogin()
      return { ...result, error: { ...error, message: describeError(error) } }
    } catch (failure) {
      return refuse('rendererError', describeFailure(failure))
    } finally {
      commandsRunning.value--
    }
  }

  const refuse = (code: string, message: string): AiSimulCommandResult => ({
    ok: false,
    error: { code, message, recoverable: true },
    snapshot: snapshot.value,
  })

  const callOff = () => refuse(CALLED_OFF, 'The start was called off')

  const starts = useLatestOnly()

  // A later start or a stop takes the turn away. The outdated start then answers CALLED_OFF,
  // whatever its command returned.
  async function start(domain: string) {
    const turn = starts.begin()
    isStarting.value = true
    try {
      // Handed on as a function, because the answer can change during the waits of the
      // preparation.
      const result = await command(() => prepareAndStart(domain, () => turn.isLatest))
      return turn.isLatest ? result : callOff()
    } finally {
      // An outdated start must not clear the flag that a newer one has set.
      if (turn.isLatest) isStarting.value = false
    }
  }

  async function prepareAndStart(domain: string, isWanted: () => boolean) {
    // Taken before the first await, so that a change of login during the preparation is noticed.
    const isSameLogin = holdLogin()
    // voiceCloneEnabled is read for the start below, so its setting has to be loaded first.
    const isVoiceKnown = until(voiceClone.voiceCloneSettingLoading).toBe(false)
    await Promise.all([initialize(), languages.initialize(), isVoiceKnown])
    // Read after languages.initialize, which may still settle the pair.
    const { sourceLang, targetLang } = languages
    if (!languages.isPairSupported(sourceLang, targetLang)) {
      return refuse('invalidArgument', 'The selected language pair is not supported')
    }
    const durationLimitMs = await queryAiSimulTimeLimit()
    // A limit of 0 is refused like a missing one.
    if (!durationLimitMs) {
      const message = 'AI simultaneous interpretation duration limit is unavailable'
      return refuse('durationLimitUnavailable', message)
    }
    const greeting = await greetingFor(sourceLang, targetLang)
    // Another task, a sign-out or the end of the application has come in between.
    if (!isWanted() || !isSameLogin()) return callOff()
    isSessionLogin = isSameLogin
    const { userInfo, session } = useUserStore()
    // No await lies between the last check and this call, so the start can't be called off
    // unnoticed in between.
    return useEngine().start({
      sourceLang,
      targetLang,
      domain,
      durationLimitMs,
      login: { uid: userInfo?.userid ?? '', session: session ?? '' },
      listening: { ...snapshot.value.listening },
      voice: {
        roleReplicationEnabled:
          voiceClone.voiceCloneEnabled.value && isChineseWithEnglish(sourceLang, targetLang),
        ...voicesFor(sourceLang, targetLang),
      },
      greeting,
    })
  }

  const voicesFor = (sourceLang: string, targetLang: string) => ({
    sourceLanguage: voiceOf(sourceLang),
    targetLanguage: voiceOf(targetLang),
  })

  function voiceOf(code: string) {
    const speech = languages.config?.langList.find(({ langCode }) => langCode === code)?.ttsConfig
    // Takes the first speaker listed. A language without speech settings gets speed 50, while a
    // configured 0 is kept.
    return { voiceName: speech?.speakers?.[0]?.voiceName ?? '', speed: speech?.speed ?? 50 }
  }

  const pause = (cause?: 'networkError') => command(() => useEngine().pause(cause))
  const resume = () => command(() => useEngine().resume())

  function stop(reason: AiSimulEndReason = 'user') {
    // Comes first, so that a start still in preparation finds itself unwanted and never reaches
    // the engine. That start no longer clears isStarting, hence the next line.
    starts.cancel()
    isStarting.value = false
    return command(() => useEngine().stop(reason))
  }

  const updateLanguage = (update: AiSimulLanguageUpdate) =>
    command(() => useEngine().updateLanguage(update))

  const inListeningOrder = createQueue()

  /** Each change builds on the one before, which the engine may not have answered yet. */
  const updateListening = (side: keyof AiSimulListening, mode: AiSimulListeningMode) =>
    inListeningOrder(async (): Promise<AiSimulCommandResult> => {
      // Read inside the queue, after the change before it was answered. If self and then peer are
      // changed quickly, the second still carries the new self.
      const listening = { ...snapshot.value.listening, [side]: mode }
      if (!isIdle()) return command(() => useEngine().updateListening(listening))
      // Without a session the choice stays here, and start passes it on.
      snapshot.value = { ...snapshot.value, listening }
      return { ok: true, snapshot: snapshot.value }
    })

  followLanguageChoice({
    session: () => sessionId,
    readiness() {
      const { status } = snapshot.value
      if (status === 'running' || status === 'paused') return 'open'
      // An idle session whose start is being prepared counts as busy, so a pair chosen meanwhile
      // is submitted once it opens.
      return status === 'stopping' || (status === 'idle' && !isStarting.value) ? 'closed' : 'busy'
    },
    prepare: async (sourceLang, targetLang) => ({
      sourceLang,
      targetLang,
      voice: voicesFor(sourceLang, targetLang),
      greeting: await greetingFor(sourceLang, targetLang),
    }),
    update: updateLanguage,
  })

  function consumeListeningSettingsRequest() {
    // Reading lowers the flag, so a request is acted on once.
    const isRequested = listeningSettingsRequested.value
    listeningSettingsRequested.value = false
    return isRequested
  }

  return {
    snapshot,
    loading: computed(() => commandsRunning.value > 0),
    isStarting,
    ...voiceClone,
    greetingEnabled,
    displayLanguage,
    displayContent,
    playingTurnIds,
    lastEndedEvent,
    lastErrorEvent,
    floatingWindowVisible,
    listeningSettingsRequested,
    isActive: computed(() => !isIdle()),
    isRunning: computed(() => snapshot.value.status === 'running'),
    isPaused: computed(() => snapshot.value.status === 'paused'),
    transcriptItems: computed(() => {
      // Both branches read through allItems, so edits made in place reach this computed. Without a
      // side, the reactive list itself is returned, not a copy.
      const side = shownSide(displayContent.value)
      return side ? allItems().filter(item => item.side === side) : allItems()
    }),
    initialize,
    start,
    pause,
    resume,
    stop,
    updateLanguage,
    updateListening,
    clearLastEndedEvent: () => {
      lastEndedEvent.value = undefined
    },
    consumeListeningSettingsRequest,
    dispose,
  }
})
