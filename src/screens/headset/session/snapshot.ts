import type {
  AiSimulDisplayMode,
  AiSimulSessionEvent,
  AiSimulSide,
  AiSimulSnapshot,
} from '@/shell/bridge/contract'

type EventOf<Type extends AiSimulSessionEvent['type']> = Extract<
  AiSimulSessionEvent,
  { type: Type }
>

type StatusEvent = EventOf<'status'>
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

const sides = { source: 'remote', target: 'local', bilingual: undefined } as const

/** Whose turns are shown; both parties' where it is nobody's alone. */
export const shownSide = (content: AiSimulDisplayMode): AiSimulSide | undefined => sides[content]

/** A call that is not there is waited for, before its beginning or after it has ended. */
export function missingMeeting({
  status,
  pauseCause,
}: Pick<AiSimulSnapshot, 'status' | 'pauseCause'>) {
  if (status === 'waitingForMeeting') return 'meetingWaiting'
  const isGone = status === 'paused' && pauseCause === 'meetingDisconnected'
  return isGone ? 'meetingDisconnected' : undefined
}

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

/** Brings a transcript to where the patch that follows on it leads. */
export function applyTranscriptPatch(
  items: AiSimulSnapshot['transcriptItems'],
  { upserts, removedTurnIds }: Pick<TranscriptPatch, 'upserts' | 'removedTurnIds'>,
) {
  for (const turnId of removedTurnIds) {
    const place = items.findLastIndex(item => item.turnId === turnId)
    if (place >= 0) items.splice(place, 1)
  }
  for (const item of upserts) {
    // What changes is nearly always among the newest, and keeps its order.
    const place = items.findLastIndex(({ order }) => order <= item.order)
    if (items[place]?.order === item.order) items[place] = item
    else items.splice(place + 1, 0, item)
  }
}
