/*
 * Keeps a light copy of the session for the floating window: a snapshot, the newest turn of each
 * party, and the display options. Events from the engine change it step by step, and whole
 * snapshots are pulled at the start and whenever a patch cannot be applied. The transcript
 * revision decides which of the two is newer, so late arrivals do not turn the state back.
 */
import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type {
  AiSimulFloatingOptions,
  AiSimulSessionEvent,
  AiSimulSnapshot,
} from '@/shell/bridge/contract'
import { useRunning } from '../../foundation/running'
import { useEngine } from '../engine'
import { createCatchUp } from '../session/catch-up'
import { idleSnapshot, type TranscriptPatch, withStatus } from '../session/snapshot'
import { type LatestTurns, latestOf, patchLatest } from './latest-turns'

/** The session as the floating window shows it: how it stands, and what each party said last. */
export const useFloatingSession = defineStore('ai-simul-floating', () => {
  const engine = useEngine()

  const snapshot = shallowRef(idleSnapshot())
  const latest = shallowRef<LatestTurns>({})
  const display = shallowRef<AiSimulFloatingOptions>({
    displayLanguage: 'bilingual',
    displayContent: 'bilingual',
  })
  const isMouseInside = ref(false)

  function applySnapshot(pulled: AiSimulSnapshot) {
    // A pull may be overtaken by patches while it is under way. One of the same revision is still
    // accepted.
    if (pulled.transcriptRevision < snapshot.value.transcriptRevision) return
    snapshot.value = pulled
    latest.value = latestOf(pulled.transcriptItems)
  }

  const pull = async () => applySnapshot(await engine.getSnapshot())
  const transcript = createCatchUp({
    fetch: pull,
    revision: () => snapshot.value.transcriptRevision,
    isActive: () => snapshot.value.status !== 'idle',
  })

  function applyPatch(patch: TranscriptPatch) {
    const { transcriptRevision } = snapshot.value
    if (patch.revision <= transcriptRevision) return
    // A patch fits only the revision it was made from. At revision 7, a patch from 7 to 8 is
    // applied; one from 8 to 9 shows a gap and goes to the catch-up, as does one that removes a
    // shown turn.
    const next =
      patch.baseRevision === transcriptRevision ? patchLatest(latest.value, patch) : undefined
    if (!next) return transcript.reach(patch.revision)
    latest.value = next
    // Only the revision moves on; `transcriptItems` stay as they were pulled, so the current words
    // are in `latest`.
    snapshot.value = { ...snapshot.value, transcriptRevision: patch.revision }
  }

  const { run } = useRunning()

  const close = ({ restoreMainWindow = false } = {}) =>
    run(() =>
      engine
        .closeFloatingWindow({ restoreMainWindow })
        .catch(error => console.error('[AiSimul] the floating window stays open:', error)),
    )

  // Subscribed before the first pull, so that what happens during the pull is heard.
  engine.onEvent((event: AiSimulSessionEvent) => {
    if (event.type === 'status') snapshot.value = withStatus(snapshot.value, event)
    if (event.type === 'transcriptPatch') applyPatch(event)
    if (event.type === 'floatingMouseInside') isMouseInside.value = event.inside
    if (event.type === 'floatingDisplay') {
      const { displayLanguage, displayContent } = event
      display.value = { displayLanguage, displayContent }
    }
    if (event.type === 'ended') transcript.forget()
  })
  pull().catch(error => console.warn('[AiSimul] failed to resync floating transcript:', error))

  return {
    snapshot,
    latest,
    display,
    isMouseInside,
    close,
    openListeningSettings: () => engine.openListeningSettings(),
  }
})
