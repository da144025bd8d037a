import { shallowReactive, watch } from 'vue'
import { LoadStatus } from '../load-status'
import { tellLost } from '../replies'
import type { TerminologyBaseDetail } from './detail-model'
import {
  type Column,
  createRow,
  type Glossary,
  isBlank,
  isNew,
  isSame,
  type TermRow,
  textsOf,
} from './terms'
import { type UnsentTerm, useUnsentTerms } from './unsent-terms'

/** How far a text has come: `answered` also when the service has refused it. */
type Progress = 'typed' | 'sent' | 'answered'

interface Sending {
  /** Sends a new term; false when it can't go. */
  submit: (row: TermRow, column: Column) => boolean
  /** Sends a changed text of a stored term. */
  save: (glossary: Glossary, row: TermRow, column: Column) => Promise<void>
}

/** Keeps what is typed until the service has it, and brings back what was typed before and isn't there. */
export function useKeptRows(model: TerminologyBaseDetail, { submit, save }: Sending) {
  const unsent = useUnsentTerms()
  /** Those that were typed here, or came back here. */
  const rows = new Map<TermRow['key'], TermRow>()
  const broughtBack = shallowReactive(new Set<TermRow['key']>())

  function keep(glossary: Glossary, row: TermRow, progress: Progress) {
    const { key, contentId } = row
    const saved = model.cacheContentList.get(contentId)
    const srcText = row.srcText || (saved?.srcText ?? '')
    const targetText = row.targetText || (saved?.targetText ?? '')
    const isDue = !isNew(row) || progress === 'sent'
    const term = { key, contentId, srcText, targetText, glossary, isDue }
    rows.set(key, row)
    if (isNew(row)) return isBlank(row) ? unsent.forget([term]) : unsent.keep(term)
    // A text that is typed back may follow another one that is still on its way.
    if (progress === 'answered' && (!saved || isSame(saved, term))) return unsent.forget([term])
    const former = unsent.find(term)?.former ?? (saved ? [{ ...saved }] : [])
    unsent.keep({ ...term, former: progress === 'sent' ? [...former, textsOf(term)] : former })
  }

  /** Shows what is kept for the open glossary, and sends what is due. */
  function bringBack() {
    const glossary = model.openGlossary()
    const isLoaded = model.listLoadingStatus.value === LoadStatus.loaded
    if (!isLoaded || !model.isOpen(glossary) || model.isBaseReadOnly.value) return
    const terms = unsent.of(glossary)
    for (const term of terms.filter(term => !isNew(term))) bringChangeBack(term)
    bringNewBack(terms.filter(isNew))
  }

  function bringNewBack(terms: UnsentTerm[]) {
    const { list } = model
    const isThere = (term: UnsentTerm) => list.value.some(({ key }) => key === term.key)
    // The service may have got a term although nobody has heard its answer.
    const isStored = (term: UnsentTerm) => {
      const known = rows.get(term.key)
      if (known) return !isNew(known)
      return list.value.some(row => !isNew(row) && isSame(row, term))
    }
    unsent.forget(terms.filter(isStored))
    const missing = terms.filter(term => !isThere(term) && !isStored(term))
    if (missing.length === 0) return
    model.showNew(missing.map(term => rows.get(term.key) ?? createRow(term)))
    for (const term of missing) {
      const row = list.value.find(({ key }) => key === term.key)!
      const isKnown = rows.has(row.key)
      rows.set(row.key, row)
      broughtBack.add(row.key)
      if (isKnown || !term.isDue) continue
      const column = row.srcText.trim() ? 'srcText' : 'targetText'
      if (!submit(row, column)) keep(term.glossary, row, 'answered')
    }
  }

  function bringChangeBack(term: UnsentTerm) {
    if (rows.has(term.key)) return
    const row = model.list.value.find(({ contentId }) => contentId === term.contentId)
    const saved = model.cacheContentList.get(term.contentId)
    if (!row || !saved) {
      if (model.searchValue.value) return
      tellLost([term])
      return unsent.forget([term])
    }
    const { former = [] } = term
    const changed = (['srcText', 'targetText'] as const).filter(
      column => term[column] !== saved[column],
    )
    const isOurs = (column: Column) => former.some(texts => texts[column] === saved[column])
    const due = changed.filter(isOurs)
    // What has been written elsewhere since is newer.
    if (changed.some(column => !isOurs(column) && term[column] !== former[0]?.[column])) {
      tellLost([term])
    }
    if (due.length === 0) return unsent.forget([term])
    rows.set(row.key, row)
    for (const column of due) {
      row[column] = term[column]
      void save(term.glossary, row, column)
    }
  }

  watch([model.list, model.listLoadingStatus], bringBack)

  return {
    keep,
    bringBack,
    isBroughtBack: (row: TermRow) => broughtBack.has(row.key),
    forget: unsent.forget,
  }
}

export type KeptRows = ReturnType<typeof useKeptRows>
