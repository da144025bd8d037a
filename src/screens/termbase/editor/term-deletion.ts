/*
 * Fixes the ticked rows and their glossary when the dialog opens, sends the deletion on
 * confirmation, and takes the rows out of the list only once it has succeeded.
 */
import { shallowRef } from 'vue'
import { batchDeleteHotwordContent } from '../../foundation/api/termbases'
import type { Deletion } from '../deletion'
import type { TerminologyBaseDetail } from './detail-model'
import type { TermEditing } from './term-editing'
import { isNew } from './terms'

/** Deletes the ticked terms once the user has confirmed it. */
export function useTermDeletion(model: TerminologyBaseDetail, { takeUnanswered }: TermEditing) {
  const deletion = shallowRef<Deletion>()

  function openDeleteDialog() {
    const glossary = model.openGlossary()
    const rows = model.list.value.filter(model.isSelected)
    deletion.value = {
      async send() {
        // A term that is still on its way would be stored after its deletion.
        await Promise.all(rows.map(({ saving }) => saving))
        // A row may look new only because the answer to it got lost. This must come before the
        // filter below, which drops new rows.
        for (const row of rows) await takeUnanswered(glossary, row)
        // With nothing but new rows there is no request, and send settles with undefined.
        const contentIds = rows.filter(row => !isNew(row)).map(({ contentId }) => contentId)
        if (contentIds.length > 0) return batchDeleteHotwordContent({ ...glossary, contentIds })
      },
      close(isDeleted) {
        deletion.value = undefined
        // Without a clear yes or no, the list is loaded again to show what the service has.
        if (isDeleted === undefined) void model.loadDetail()
        if (!isDeleted) return
        model.deleteTerminologyContent(glossary, rows)
        model.cancelSelectAll()
      },
      onOperationManaged: model.refreshOperationManagedState,
    }
  }

  return { deletion, openDeleteDialog }
}
