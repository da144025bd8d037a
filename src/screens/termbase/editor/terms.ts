import type { Identifier } from '../../foundation/api/termbases'

/** Begins what stands for the id of a row in which a new term is typed; the service never sees it. */
const ADD_ROW = 'addRow'

export function createAddRow(): TermRow {
  const key = `${ADD_ROW}-${crypto.randomUUID()}`
  return { key, contentId: key, ...BLANK }
}

/** Whether the service hasn't got the term yet. */
export const isNew = ({ contentId }: Pick<TermRow, 'contentId'>) =>
  `${contentId}`.startsWith(ADD_ROW)

export const COLUMNS = ['srcText', 'targetText'] as const
export type Column = (typeof COLUMNS)[number]
export type TermTexts = Record<Column, string>
export const BLANK: TermTexts = { srcText: '', targetText: '' }

export interface TermRow extends TermTexts {
  /** Stays when the service gives a new term its id, so that whoever types in the row can go on. */
  key: Identifier
  contentId: Identifier
  /** While something of it is on its way to the service. */
  saving?: Promise<void>
  /** A new term that could not be stored: Enter sends it again. */
  isFailed?: boolean
  /** What was sent last without an answer: the service may have it. */
  unanswered?: TermTexts
}

export const textsOf = ({ srcText, targetText }: TermTexts) => ({ srcText, targetText })

const emoji = /[\u{1f000}-\u{1fbff}\u{2600}-\u{27ff}][\u200d\ufe0f]*/gu

/** The service takes no emoji. */
export const withoutEmoji = (text: string) => text.replace(emoji, '')
