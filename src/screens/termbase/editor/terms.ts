import type { GlossaryType, Identifier } from '../../foundation/api/termbases'

/** Begins what stands for the id of a row in which a new term is typed; the service never sees it. */
const ADD_ROW = 'addRow'

/** For a new term, or one that has waited since an earlier visit. */
export function createRow(term?: TermRow): TermRow {
  const { key, srcText, targetText } = term ?? {
    key: `${ADD_ROW}-${crypto.randomUUID()}`,
    srcText: '',
    targetText: '',
  }
  return { key, contentId: key, srcText, targetText }
}

/** Whether the service hasn't got the term yet. */
export const isNew = ({ contentId }: Pick<TermRow, 'contentId'>) =>
  `${contentId}`.startsWith(ADD_ROW)

export const isBlank = ({ srcText, targetText }: TermTexts) => srcText === '' && targetText === ''

export const COLUMNS = ['srcText', 'targetText'] as const
export type Column = (typeof COLUMNS)[number]
export type TermTexts = Record<Column, string>

export interface TermRow extends TermTexts {
  /** Stays when the service gives a new term its id, so that whoever types in the row can go on. */
  key: Identifier
  contentId: Identifier
}

/** The list that a term belongs to: a termbase, or one of the two glossaries of a translator device. */
export interface Glossary {
  baseId: Identifier
  glossaryType?: GlossaryType
}

export const oppositeOf = (column: Column) => (column === 'srcText' ? 'targetText' : 'srcText')

export const isSame = (one: TermTexts, other: TermTexts) =>
  one.srcText === other.srcText && one.targetText === other.targetText

export const textsOf = ({ srcText, targetText }: TermTexts) => ({ srcText, targetText })

const emoji = /[\u{1f000}-\u{1fbff}\u{2600}-\u{27ff}][\u200d\ufe0f]*/gu

/** The service takes no emoji. */
export const withoutEmoji = (text: string) => text.replace(emoji, '')
