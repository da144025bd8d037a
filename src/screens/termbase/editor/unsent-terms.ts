import { store } from '../../foundation/storage'
import { useUserStore } from '../../foundation/user-store'
import type { Glossary, TermRow, TermTexts } from './terms'

export interface UnsentTerm extends TermRow {
  glossary: Glossary
  /** What the service held of a stored term when it was changed. */
  former?: TermTexts
  /** Ready to be sent; a term that the service has refused, or that is half written, isn't. */
  isDue: boolean
}

/**
 * What the present account's user has typed and the service hasn't got yet. It outlives the page, the
 * login and the application, and nobody else sees it.
 */
export function useUnsentTerms() {
  const storageKey = `termbase-unsent ${useUserStore().account}`

  function all(): UnsentTerm[] {
    try {
      return JSON.parse(localStorage.getItem(storageKey) ?? '[]')
    } catch (error) {
      console.error('The unsent terms are unreadable:', error)
      return []
    }
  }

  function save(terms: UnsentTerm[]) {
    if (terms.length > 0) store(storageKey, JSON.stringify(terms))
    else localStorage.removeItem(storageKey)
  }

  function keep(term: UnsentTerm) {
    const terms = all()
    const at = terms.findIndex(({ key }) => key === term.key)
    save(at < 0 ? [...terms, term] : terms.with(at, term))
  }

  function forget(isForgotten: (term: UnsentTerm) => boolean) {
    const terms = all()
    const kept = terms.filter(term => !isForgotten(term))
    if (kept.length < terms.length) save(kept)
  }

  const of = ({ baseId, glossaryType }: Glossary) =>
    all().filter(
      ({ glossary }) =>
        `${glossary.baseId}` === `${baseId}` && glossary.glossaryType === glossaryType,
    )

  /** The glossaries for which something is ready to be sent. */
  function dueGlossaries() {
    const due = all().filter(({ isDue }) => isDue)
    const glossaries = due.map(({ glossary }) => [JSON.stringify(glossary), glossary] as const)
    return [...new Map(glossaries).values()]
  }

  return { keep, forget, of, dueGlossaries }
}
