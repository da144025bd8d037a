import { watch } from 'vue'
import { LoadStatus } from '../load-status'
import { tellLost } from '../replies'
import type { CellErrors } from './cell-errors'
import type { TerminologyBaseDetail } from './detail-model'
import type { KeptRows } from './kept-rows'
import {
  COLUMNS,
  type Column,
  createRow,
  type Glossary,
  isNew,
  isSame,
  type TermRow,
} from './terms'
import type { UnsentTerm } from './unsent-terms'

interface BringingBackOptions {
  model: TerminologyBaseDetail
  errors: CellErrors
  kept: KeptRows
  /** Sends a new term; false when it can't go. */
  submit: (row: TermRow, column: Column) => boolean
  /** Sends a changed text of a stored term. */
  save: (glossary: Glossary, row: TermRow, column: Column) => Promise<void>
}

/** Brings back what was typed before and isn't in the list that has been loaded. */
export function useBringingBack({ model, errors, kept, submit, save }: BringingBackOptions) {
  /**
   * Shows what is kept for the open glossary, and sends what is due: what had no answer at this visit
   * only when it is asked for `again`.
   */
  function bringBack(again = false) {
    const glossary = model.openGlossary()
    const isLoaded = model.listLoadingStatus.value === LoadStatus.loaded
    if (!isLoaded || !model.isOpen(glossary) || model.isBaseReadOnly.value) return
    const terms = kept.of(glossary)
    for (const term of terms.filter(term => !isNew(term))) bringChangeBack(term, again)
    bringNewBack(terms.filter(isNew), again)
  }

  function bringNewBack(terms: UnsentTerm[], again: boolean) {
    const { list } = model
    const isThere = (term: UnsentTerm) => list.value.some(({ key }) => key === term.key)
    // The service may have got a term although nobody has heard its answer.
    const isStored = (term: UnsentTerm) => {
      const known = kept.rows.get(term.key)
      if (known && !isNew(known)) return true
      // A text that was typed since, or refused, is still the user's.
      if (known && !term.isDue) return false
      return list.value.some(row => !isNew(row) && isSame(row, term))
    }
    const stored = terms.filter(isStored)
    kept.forget(stored)
    // The list has them now, so that their own rows would show them twice.
    for (const { contentId } of stored) {
      const row = list.value.find(row => row.contentId === contentId)
      if (row) model.removeRow(row)
    }
    // Nobody has counted them yet.
    if (stored.length > 0) void model.loadBaseInfo()
    const left = terms.filter(term => !stored.includes(term))
    const missing = left.filter(term => !isThere(term))
    if (missing.length > 0) {
      model.showNew(missing.map(term => kept.rows.get(term.key) ?? createRow(term)))
    }
    for (const { key, sent } of left) if (sent) kept.unanswered.set(key, sent)
    for (const term of again ? left : missing) {
      const row = list.value.find(({ key }) => key === term.key)!
      const isTried = kept.rows.has(row.key) && !again
      kept.rows.set(row.key, row)
      if (missing.includes(term)) kept.broughtBack.add(row.key)
      if (isTried || !term.isDue) continue
      const column = row.srcText.trim() ? 'srcText' : 'targetText'
      if (!submit(row, column)) kept.keep(term.glossary, row, 'answered')
    }
  }

  function bringChangeBack(term: UnsentTerm, again: boolean) {
    const isKnown = kept.rows.has(term.key) && !again
    const row = model.list.value.find(({ contentId }) => contentId === term.contentId)
    const saved = model.cacheContentList.get(term.contentId)
    if (!row || !saved) {
      if (isKnown || model.searchValue.value) return
      tellLost([term])
      return kept.forget([term])
    }
    const { former = {} } = term
    const changed = COLUMNS.filter(column => former[column] && term[column] !== saved[column])
    const due = changed.filter(column => former[column]?.includes(saved[column]))
    const refused = due.filter(column => errors.brokenRule(term, column))
    for (const column of refused) {
      row[column] = term[column]
      kept.broughtBack.add(row.key)
    }
    if (isKnown) return
    // What has been written elsewhere since is newer.
    if (due.length < changed.length) tellLost([term])
    for (const column of COLUMNS.filter(column => !refused.includes(column))) {
      if (!due.includes(column)) {
        kept.endChange(term, column, term[column])
        continue
      }
      row[column] = term[column]
      void save(term.glossary, row, column)
    }
  }

  watch([model.list, model.listLoadingStatus], () => bringBack())
  return bringBack
}
