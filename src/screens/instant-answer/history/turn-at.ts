import type { InterviewTurn } from './history-api'

/** The turn that is heard at a moment, in milliseconds; -1 before the first question. */
export function turnAt(turns: readonly InterviewTurn[], time: number) {
  const startOf = (turn?: InterviewTurn) => turn?.questionStartMs ?? 0
  return turns.findIndex((turn, index) => {
    const next = turns[index + 1]
    return startOf(turn) <= time && (!next || time < startOf(next))
  })
}
