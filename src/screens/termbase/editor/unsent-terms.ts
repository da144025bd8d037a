import type { Identifier } from '../../foundation/api/termbases'
import { store } from '../../foundation/storage'
import { useUserStore } from '../../foundation/user-store'
import type { Column, Glossary, TermRow, TermTexts } from './terms'

export interface UnsentTerm extends TermRow {
  glossary: Glossary
  /**
   * For each text of a stored term that was changed, what the service may hold of it: what it held at
   * first, and all that has been sent since.
   */
  former?: Partial<Record<Column, string[]>>
  /** What was sent of a new term before it was changed, without an answer. */
  sent?: TermTexts
  /** Ready to be sent; a term that the service has refused, or that is half written, isn't. */
  isDue: boolean
  /** The user wants its termbase deleted, and won't miss it. */
  isUnwanted?: boolean
}

export type TermId = Pick<TermRow, 'key' | 'contentId'>

/** A row gets another key when its list is loaded again, and another id when its term is stored. */
const isSameTerm = (one: TermId, other: TermId) =>
  one.key === other.key || one.contentId === other.contentId

/**
 * What the present account's user has typed and the service hasn't got yet. It outlives the page, the
 * login and the application, and nobody else sees it.
 */
export function useUnsentTerms() {
  const storageKey = `termbase-unsent ${useUserStore().account}`

  function all(): UnsentTerm[] {
    try {
      const terms = JSON.parse(localStorage.getItem(storageKey) ?? '[]')
      if (Array.isArray(terms)) return terms
      console.error('The unsent terms are no list')
    } catch (error) {
      console.error('The unsent terms are unreadable:', error)
    }
    return []
  }

  function save(terms: UnsentTerm[]) {
    if (terms.length > 0) store(storageKey, JSON.stringify(terms))
    else localStorage.removeItem(storageKey)
  }

  const find = (id: TermId) => all().find(term => isSameTerm(term, id))

  function keep(term: UnsentTerm) {
    const terms = all()
    const at = terms.findIndex(one => isSameTerm(one, term))
    save(at < 0 ? [...terms, term] : terms.with(at, term))
  }

  function forget(forgotten: TermId[]) {
    const terms = all()
    const kept = terms.filter(term => !forgotten.some(id => isSameTerm(term, id)))
    if (kept.length < terms.length) save(kept)
  }

  function ofBases(baseIds: Identifier[]) {
    const ids = new Set(baseIds.map(String))
    return all().filter(({ glossary }) => ids.has(`${glossary.baseId}`))
  }

  const of = ({ baseId, glossaryType }: Glossary) =>
    all().filter(
      ({ glossary }) =>
        `${glossary.baseId}` === `${baseId}` && glossary.glossaryType === glossaryType,
    )

  /** The glossaries of which something is kept. */
  function glossaries() {
    const kept = all().map(({ glossary }) => [JSON.stringify(glossary), glossary] as const)
    return [...new Map(kept).values()]
  }

  return { find, keep, forget, of, ofBases, glossaries }
}
