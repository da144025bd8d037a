/*
 * Reports page views by watching the headset and session stores, and translates session settings
 * into the codes used in events. usePageReport sets up the watchers and hands back the same report
 * function for further events, which describeSession can fill with fields. The set of reported
 * views lives outside the function, so it outlasts a single mount of the page.
 */
import { onMounted, watch } from 'vue'
import type { AiSimulDisplayMode, AiSimulListeningMode } from '@/shell/bridge/contract'
import { reporter } from '../../foundation/reporter'
import { useHeadsetStore } from '../earbuds/headset-store'
import { useAiSimulLanguageListStore } from '../languages/language-list-store'
import { useAiSimulSessionStore } from '../session/session-store'
import { disconnectedState } from './disconnected-state'

const report = reporter('O001')

const listeningCodes: Record<AiSimulListeningMode, string> = {
  bilingual: 'O+R',
  translated: 'R',
  original: 'O',
}
const displayCodes: Record<AiSimulDisplayMode, string> = {
  bilingual: 'Multi',
  source: 'Other',
  target: 'Mine',
}

/** How the session is set up, for the events that begin and end it. */
export function describeSession(domain: string) {
  const { sourceLang, targetLang } = useAiSimulLanguageListStore()
  const session = useAiSimulSessionStore()
  return {
    original_language: sourceLang,
    result_language: targetLang,
    industry_type: domain,
    mylisten_type: listeningCodes[session.snapshot.listening.self],
    otherlisten_type: listeningCodes[session.snapshot.listening.peer],
    clone_type: session.voiceCloneEnabled ? 'Y' : 'N',
    greet_type: session.greetingEnabled ? 'Y' : 'N',
    display_lang: displayCodes[session.displayLanguage],
    display_content: displayCodes[session.displayContent],
  }
}

/** The views of this session that were reported: each is once, however often the page is left. */
const reported = new Set<string>()

/** Reports what the page comes to show. */
export function usePageReport() {
  const session = useAiSimulSessionStore()
  const headset = useHeadsetStore()

  // The cause the session gives for its pause comes first. Without one, the present state decides:
  // "full" gives deviceDisconnected, a missing left or right side singleEarDisconnected.
  function disconnectReason() {
    const { pauseCause } = session.snapshot
    if (pauseCause === 'deviceDisconnected' || pauseCause === 'singleEarDisconnected')
      return pauseCause
    return disconnectedState() === 'full' ? 'deviceDisconnected' : 'singleEarDisconnected'
  }

  onMounted(() => report('AVantra_page_view'))
  watch(
    () => headset.isConnected,
    isConnected => isConnected && report('AVantra_connectpage_view'),
    { immediate: true },
  )
  // Watches a boolean, so going from one missing earbud to both is not a second view.
  watch(
    () => disconnectedState() !== undefined,
    isDisconnected =>
      isDisconnected &&
      report('AVantra_disconnectpage_view', { disconnect_reason: disconnectReason() }),
    { immediate: true },
  )

  const views = {
    waitingForMeeting: 'AVantra_waitingpage_view',
    running: 'AVantra_processpage_view',
  }
  watch(
    () => session.snapshot.status,
    status => {
      // Has to come before the check below, which returns for idle because it is no key of views.
      if (status === 'idle') reported.clear()
      // A session that goes from running to paused and back reports its running view once.
      if (!(status in views) || reported.has(status)) return
      reported.add(status)
      report(views[status as keyof typeof views])
    },
    { immediate: true },
  )

  return report
}
