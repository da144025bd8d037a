import { shallowReactive, watch } from 'vue'
import { LoadStatus } from '../load-status'
import { dataError, tell } from '../replies'
import type { TerminologyBaseDetail } from './detail-model'
import { whenLeft } from './open-editors'
import {
  type Column,
  createRow,
  type Glossary,
  isBlank,
  isNew,
  isSame,
  type TermRow,
} from './terms'
import { type UnsentTerm, useUnsentTerms } from './unsent-terms'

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

  /** Called after every change of a row, and once the service has answered. */
  function keep(glossary: Glossary, row: TermRow, isDue = !isNew(row)) {
    const { key, contentId } = row
    const former = model.cacheContentList.get(contentId)
    const srcText = row.srcText || (former?.srcText ?? '')
    const targetText = row.targetText || (former?.targetText ?? '')
    const term = { key, contentId, srcText, targetText, glossary, isDue }
    rows.set(key, row)
    if (isNew(row) ? isBlank(row) : !former || isSame(former, term)) forget(term)
    else unsent.keep({ ...term, ...(former && { former: { ...former } }) })
  }

  const forget = ({ key }: Pick<TermRow, 'key'>) => unsent.forget(term => term.key === key)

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
    const isStored = (term: UnsentTerm) =>
      !rows.has(term.key) && list.value.some(row => !isNew(row) && isSame(row, term))
    terms.filter(isStored).forEach(forget)
    const missing = terms.filter(term => !isThere(term) && !isStored(term))
    if (missing.length === 0) return
    model.showNew(missing.map(term => rows.get(term.key) ?? createRow(term)))
    for (const term of missing) {
      const row = list.value.find(({ key }) => key === term.key)!
      const isKnown = rows.has(row.key)
      rows.set(row.key, row)
      broughtBack.add(row.key)
      if (isKnown || !term.isDue) continue
      if (!submit(row, row.srcText.trim() ? 'srcText' : 'targetText')) keep(term.glossary, row)
    }
  }

  function bringChangeBack(term: UnsentTerm) {
    if (rows.has(term.key)) return
    const row = model.list.value.find(({ contentId }) => contentId === term.contentId)
    const saved = model.cacheContentList.get(term.contentId)
    if (!row || !saved) {
      if (model.searchValue.value) return
      tell(dataError)
      return forget(term)
    }
    // What has been written elsewhere since is newer.
    if (!term.former || !isSame(saved, term.former)) return forget(term)
    rows.set(term.key, row)
    for (const column of ['srcText', 'targetText'] as const) {
      if (term[column] === saved[column]) continue
      row[column] = term[column]
      void save(term.glossary, row, column)
    }
  }

  // An editor that was left a moment ago may still be sending the same terms.
  const left = whenLeft(model.baseDetail.value.baseId)
  let isAlone = !left
  watch([model.list, model.listLoadingStatus], () => isAlone && bringBack())
  void left?.then(async () => {
    await model.loadDetail(false)
    isAlone = true
    bringBack()
  })

  return {
    keep,
    bringBack,
    isBroughtBack: (row: TermRow) => broughtBack.has(row.key),
    forgetDeleted: (ids: TermRow['contentId'][]) =>
      unsent.forget(({ contentId }) => ids.includes(contentId)),
  }
}
