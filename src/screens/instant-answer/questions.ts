import type { TazuAnswerStart, TazuTranscript } from '@/shell/bridge/contract'

/** A question that was heard, with its answer. */
export interface TazuQaItem {
  /** Empty until the service begins to answer. */
  qaId: string
  /** The number of the utterance; 0 for a question that came only with its answer. */
  seq: number
  question: string
  /** Markdown. */
  answer: string
  /**
   * "streaming" from the first word of the question on. "interrupted": the connection or the session
   * ended while the answer grew; it may go on over the next connection.
   */
  status: 'streaming' | 'interrupted' | 'completed' | 'cancelled'
  startTime: number
  modelName?: string
  /** As the service gives it: "user_stop" or another. */
  cancelReason?: string
}

/** Writes what was recognised into the question of the same utterance. */
export function noteSpeech(
  list: TazuQaItem[],
  { seq, text }: Pick<TazuTranscript, 'seq' | 'text'>,
) {
  if (!seq) return
  const known = list.findLast(item => item.seq === seq)
  if (known) known.question = text
  else list.push(newItem({ seq, question: text }))
}

/**
 * Joins an answer to its question. The service names the question only by its words; where they are
 * none that was heard, the answer is for the latest question that has none. A second answer to a
 * question stands for itself.
 */
export function noteAnswer(list: TazuQaItem[], { qaId, question, modelName }: TazuAnswerStart) {
  if (list.some(item => item.qaId === qaId)) return
  const named = list.filter(item => item.question === question)
  const item = (named.length > 0 ? named : list).findLast(item => !item.qaId)
  if (item) Object.assign(item, { qaId, modelName })
  else list.push({ ...newItem({ seq: 0, question }), qaId, modelName })
}

/** Adds the next piece of an answer. */
export function noteChunk(item: TazuQaItem, delta: string) {
  item.answer += delta
  if (item.status === 'interrupted') item.status = 'streaming'
}

export function interruptAnswers(list: TazuQaItem[]) {
  for (const item of list) {
    if (item.qaId && item.status === 'streaming') item.status = 'interrupted'
  }
}

const newItem = (heard: Pick<TazuQaItem, 'seq' | 'question'>): TazuQaItem => ({
  ...heard,
  qaId: '',
  answer: '',
  status: 'streaming',
  startTime: Date.now(),
})
