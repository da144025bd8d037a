import type { InterviewTurn } from './history-api'

/** The turn that is heard at a moment, in milliseconds; -1 before the first question. */
export function turnAt(turns: readonly InterviewTurn[], time: number) {
  const startOf = ({ questionStartMs = 0 }: InterviewTurn) => questionStartMs
  const reached = turns.findLast(turn => startOf(turn) <= time)
  // Several may begin at once: the first of them stands for all.
  return reached ? turns.findIndex(turn => startOf(turn) === startOf(reached)) : -1
}
