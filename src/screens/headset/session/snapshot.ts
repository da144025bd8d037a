import type { AiSimulSessionEvent, AiSimulSnapshot } from '@/shell/bridge/contract'

type EventOf<Type extends AiSimulSessionEvent['type']> = Extract<
  AiSimulSessionEvent,
  { type: Type }
>

export type StatusEvent = EventOf<'status'>
export type TranscriptPatch = EventOf<'transcriptPatch'>
export type EndedEvent = EventOf<'ended'>

/** How things stand without a session. */
export const idleSnapshot = (): AiSimulSnapshot => ({
  status: 'idle',
  canResume: false,
  translationElapsedMs: 0,
  transcriptRevision: 0,
  transcriptItems: [],
  listening: { self: 'bilingual', peer: 'bilingual' },
})

/** What an event leaves out is no longer so. */
export function withStatus(snapshot: AiSimulSnapshot, event: StatusEvent): AiSimulSnapshot {
  const { status, pauseCause, canResume, disconnectedSide, translationElapsedMs } = event
  return {
    ...snapshot,
    status,
    pauseCause,
    canResume,
    disconnectedSide,
    translationElapsedMs,
    ...(status === 'running' && { lastError: undefined }),
  }
}

/** The transcript after a patch that follows on it; items that the patch leaves alone stay the same. */
export function patchTranscript(
  items: AiSimulSnapshot['transcriptItems'],
  { upserts, removedTurnIds }: Pick<TranscriptPatch, 'upserts' | 'removedTurnIds'>,
) {
  const next =
    removedTurnIds.length > 0
      ? items.filter(({ turnId }) => !removedTurnIds.includes(turnId))
      : [...items]
  let isOrdered = true
  for (const item of upserts) {
    // What changes is nearly always among the newest.
    const index = next.findLastIndex(({ turnId }) => turnId === item.turnId)
    if (next[index]?.order !== item.order) isOrdered = false
    if (index < 0) next.push(item)
    else next[index] = item
  }
  return isOrdered ? next : next.sort((a, b) => a.order - b.order)
}
