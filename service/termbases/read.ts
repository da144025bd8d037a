/*
 * Reads names, headings and terms from the fields of a request, refuses those that are too long,
 * and finds a stored term by its id. Single changes, filled workbooks and submitted imports share
 * readTerm, and so have the same limits.
 */
import { type Fields, filledText, text } from '../fields'
import { INVALID, Refusal } from '../reply'
import type { Heading, Term, TermTexts } from './termbases'

const LONGEST_NAME = 16
const LONGEST_TERM = 500

export function readName(fields: Fields) {
  const name = filledText(fields, 'name')
  // Exactly 16 still passes. The length counts UTF-16 units, so a common Chinese character is one
  // and an emoji usually two or more.
  if (name.length > LONGEST_NAME) throw new Refusal(INVALID, 'The name is too long')
  return name
}

export const readHeading = (fields: Fields): Heading => ({
  name: readName(fields),
  source: filledText(fields, 'source'),
  target: filledText(fields, 'target'),
})

export function readTerm(fields: Fields): TermTexts {
  const [srcText, targetText] = [filledText(fields, 'srcText'), text(fields, 'targetText')]
  // The longer text decides, so either one with 501 units refuses the whole term.
  if (Math.max(srcText.length, targetText.length) > LONGEST_TERM) {
    throw new Refusal('610018', 'The term is too long')
  }
  return { srcText, targetText }
}

/**
 * Returns the stored object itself; callers change the term by assigning to it.
 */
export function findTerm(terms: Term[], contentId: string) {
  const found = terms.find(one => one.contentId === contentId)
  if (!found) throw new Refusal('101003', 'The term is gone')
  return found
}
