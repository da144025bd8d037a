/*
 * Checks how patches change the newest turn of each party, starting from one fixed set of turns
 * and comparing the ids of the remote and the local turn.
 */
import { expect, it } from 'vitest'
import type { AiSimulSide, AiSimulTranscriptItem } from '@/shell/bridge/contract'
import { latestOf, patchLatest } from './latest-turns'

const turn = (turnId: string, order: number, side: AiSimulSide = 'remote') =>
  ({ turnId, order, side }) as AiSimulTranscriptItem

/**
 * Leaves `b` for the remote side, as its order 3 beats 1 and 2, and `c` as the only local turn.
 */
const known = latestOf([turn('a', 1), turn('b', 3), turn('c', 2, 'local'), turn('d', 2)])

it.each([
  ['a newer turn takes the place', [turn('e', 4)], [], 'e c'],
  ['so does one of the same order', [turn('e', 3)], [], 'e c'],
  ['an older one does not', [turn('e', 2)], [], 'b c'],
  ['unless it is the same turn', [turn('b', 0)], [], 'b c'],
  ['a turn that is not shown can go', [], ['a', 'd'], 'b c'],
  ['one that is shown leaves the one before unknown', [turn('e', 4)], ['c'], undefined],
])('%s', (_, upserts, removedTurnIds, expected) => {
  const latest = patchLatest(known, { upserts, removedTurnIds })
  expect(latest && `${latest.remote?.turnId} ${latest.local?.turnId}`).toBe(expected)
})
