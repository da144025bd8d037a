import { computed, ref } from 'vue'
import { REALTIME_TASK_IDS, useRealtimeTaskExclusivity } from '../app/takeover'
import { useLoginGate } from './login-gate'
import { reportTazu } from './report'
import { useTazuStore } from './tazu-store'

/**
 * What a start button does before anything begins: it asks for a login that has run out, makes room
 * for the session, asks before it gives up a framework that is still being made, and confirms the one
 * that there is.
 */
export function useStart(begin: () => unknown) {
  const tazu = useTazuStore()
  const { takeOver, isTakingOver } = useRealtimeTaskExclusivity(REALTIME_TASK_IDS.TA_ZU)
  const runAfterLogin = useLoginGate()
  const isAsking = ref(false)
  const isBusy = computed(() => tazu.isConfirming || tazu.isStarting || isTakingOver.value)

  function start() {
    if (isBusy.value) return
    const view = tazu.currentView
    void runAfterLogin(async () => {
      const takeover = await takeOver()
      // Another user finds the first view, and has started nothing.
      if (takeover === 'declined' || tazu.currentView !== view) return
      // Whoever has agreed to end another task wants to start now.
      if (takeover === 'free' && tazu.isGenerating) isAsking.value = true
      else await startAnyway()
    })
  }

  async function startAnyway() {
    if (isBusy.value) return
    tazu.abortGenerating()
    if (!(await tazu.confirmFramework())) return
    const select_language = tazu.currentLanguage === 'zh' ? 'ch' : 'en'
    reportTazu('click_tazu_begin', { select_language })
    begin()
  }

  return { start, startAnyway, isAsking, isBusy }
}
