import type { AiSimulSide, AiSimulTranscriptItem } from '@/shell/bridge/contract'
import type { TranscriptPatch } from '../session/snapshot'

/** Each party's newest turn. */
export type LatestTurns = Partial<Record<AiSimulSide, AiSimulTranscriptItem>>

function add(turns: LatestTurns, item: AiSimulTranscriptItem) {
  const latest = turns[item.side]
  const isNewest = !latest || item.turnId === latest.turnId || item.order >= latest.order
  return isNewest ? { ...turns, [item.side]: item } : turns
}

export const latestOf = (items: readonly AiSimulTranscriptItem[]) =>
  items.reduce(add, {} as LatestTurns)

/** The turns after a patch; undefined when the patch takes one of them away, and the one before is unknown. */
export function patchLatest(
  turns: LatestTurns,
  { upserts, removedTurnIds }: Pick<TranscriptPatch, 'upserts' | 'removedTurnIds'>,
) {
  const isGone = Object.values(turns).some(({ turnId }) => removedTurnIds.includes(turnId))
  return isGone ? undefined : upserts.reduce(add, turns)
}
