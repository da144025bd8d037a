import { shallowReactive, watch } from 'vue'
import { LoadStatus } from '../load-status'
import { tellLost } from '../replies'
import type { TerminologyBaseDetail } from './detail-model'
import { validateSpecialTerm } from './device-rules'
import {
  COLUMNS,
  type Column,
  createRow,
  type Glossary,
  isBlank,
  isNew,
  isSame,
  type TermRow,
  type TermTexts,
  textsOf,
} from './terms'
import { type TermId, type UnsentTerm, useUnsentTerms } from './unsent-terms'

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
    rows.set(key, row)
    if (isNew(row) && !isBlank(row)) {
      return unsent.keep({ key, contentId, ...textsOf(row), glossary, isDue: progress === 'sent' })
    }
    unsent.forget([row])
    // The user may have typed on while the term was stored.
    const saved = model.cacheContentList.get(contentId)
    for (const column of COLUMNS) {
      if (saved && row[column] !== saved[column]) keepChange(glossary, row, column)
    }
  }

  /**
   * Keeps a changed text of a stored term. The other text stays as it is kept: its cell may show the
   * stored one again.
   */
  function keepChange(glossary: Glossary, row: TermRow, column: Column, sent?: string) {
    const { key, contentId } = row
    const saved = model.cacheContentList.get(contentId)?.[column]
    const kept = unsent.find(row)
    const held = kept?.former?.[column] ?? (saved === undefined ? [] : [saved])
    rows.set(key, row)
    unsent.keep({
      ...textsOf(kept ?? row),
      key,
      contentId,
      [column]: row[column] || (saved ?? ''),
      glossary,
      former: { ...kept?.former, [column]: sent === undefined ? held : [...held, sent] },
      isDue: true,
    })
  }

  /** Forgets a text that the service has stored or refused, unless the user has typed on. */
  function endChange(id: TermId, column: Column, text: string) {
    const kept = unsent.find(id)
    if (kept?.[column] !== text) return
    const { [column]: _, ...former } = kept.former ?? {}
    if (Object.keys(former).length > 0) unsent.keep({ ...kept, former })
    else unsent.forget([kept])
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
      if (known && !isNew(known)) return true
      // A text that was typed since, or refused, is still the user's.
      if (known && !term.isDue) return false
      return list.value.some(row => !isNew(row) && isSame(row, term))
    }
    const stored = terms.filter(isStored)
    unsent.forget(stored)
    // The list has them now, so that their own rows would show them twice.
    for (const { contentId } of stored) {
      const row = list.value.find(row => row.contentId === contentId)
      if (row) model.removeRow(row)
    }
    // Nobody has counted them yet.
    if (stored.length > 0) void model.loadBaseInfo()
    const missing = terms.filter(term => !isThere(term) && !stored.includes(term))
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

  const isAgainstRules = (term: TermTexts, column: Column) =>
    model.baseDetail.value.transDeviceSpecial &&
    validateSpecialTerm(term[column], column) !== undefined

  function bringChangeBack(term: UnsentTerm) {
    const isKnown = rows.has(term.key)
    const row = model.list.value.find(({ contentId }) => contentId === term.contentId)
    const saved = model.cacheContentList.get(term.contentId)
    if (!row || !saved) {
      if (isKnown || model.searchValue.value) return
      tellLost([term])
      return unsent.forget([term])
    }
    const { former = {} } = term
    const changed = COLUMNS.filter(column => former[column] && term[column] !== saved[column])
    const due = changed.filter(column => former[column]?.includes(saved[column]))
    const refused = due.filter(column => isAgainstRules(term, column))
    for (const column of refused) {
      row[column] = term[column]
      broughtBack.add(row.key)
    }
    if (isKnown) return
    // What has been written elsewhere since is newer.
    if (due.length < changed.length) tellLost([term])
    for (const column of COLUMNS.filter(column => !refused.includes(column))) {
      if (!due.includes(column)) {
        endChange(term, column, term[column])
        continue
      }
      row[column] = term[column]
      void save(term.glossary, row, column)
    }
  }

  watch([model.list, model.listLoadingStatus], bringBack)

  return {
    keep,
    keepChange,
    endChange,
    bringBack,
    /** Whether a text came back that the service may not get as it is. */
    isRefused: (row: TermRow, column: Column) =>
      broughtBack.has(row.key) && isAgainstRules(row, column),
    isBroughtBack: (row: TermRow) => broughtBack.has(row.key),
    forget: unsent.forget,
  }
}

export type KeptRows = ReturnType<typeof useKeptRows>
