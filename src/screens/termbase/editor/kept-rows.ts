import { shallowReactive } from 'vue'
import type { TerminologyBaseDetail } from './detail-model'
import {
  COLUMNS,
  type Column,
  type Glossary,
  isBlank,
  isNew,
  type TermRow,
  type TermTexts,
  textsOf,
} from './terms'
import { type TermId, useUnsentTerms } from './unsent-terms'

/** How far a text has come: `answered` also when the service has refused it. */
type Progress = 'typed' | 'sent' | 'answered'

/** Keeps what is typed until the service has it. */
export function useKeptRows(model: TerminologyBaseDetail) {
  const unsent = useUnsentTerms()
  /** Those that were typed here, or came back here. */
  const rows = new Map<TermRow['key'], TermRow>()
  /** Those whose texts were typed at an earlier visit, or out of sight since. */
  const broughtBack = shallowReactive(new Set<TermRow['key']>())
  /** What was sent of the new rows that had no answer: the service may have stored it. */
  const unanswered = new Map<TermRow['key'], TermTexts>()

  function keep(glossary: Glossary, row: TermRow, progress: Progress) {
    const { key, contentId } = row
    rows.set(key, row)
    if (isNew(row) && !isBlank(row)) {
      const sent = unanswered.get(key)
      const isDue = progress === 'sent'
      return unsent.keep({ key, contentId, ...textsOf(row), glossary, sent, isDue })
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

  const { of, forget } = unsent
  return { rows, broughtBack, unanswered, keep, keepChange, endChange, of, forget }
}

export type KeptRows = ReturnType<typeof useKeptRows>
