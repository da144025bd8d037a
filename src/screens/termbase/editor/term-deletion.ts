import { shallowRef } from 'vue'
import { batchDeleteHotwordContent } from '../../foundation/api/termbases'
import type { Deletion } from '../deletion'
import type { TerminologyBaseDetail } from './detail-model'
import { isNew, type TermRow } from './terms'

/** Deletes the ticked terms once the user has confirmed it. */
export function useTermDeletion(
  model: TerminologyBaseDetail,
  forgetDeleted: (ids: TermRow['contentId'][]) => void,
) {
  const deletion = shallowRef<Deletion>()

  function openDeleteDialog() {
    const glossary = model.openGlossary()
    const ids = [...model.selectedRowList.value]
    const contentIds = ids.filter(contentId => !isNew({ contentId }))
    deletion.value = {
      ...(contentIds.length > 0 && {
        send: () => batchDeleteHotwordContent({ ...glossary, contentIds }),
      }),
      close(isDeleted) {
        deletion.value = undefined
        if (!isDeleted) return
        forgetDeleted(ids)
        model.deleteTerminologyContent(glossary, ids)
        model.cancelSelectAll()
      },
      onOperationManaged: model.refreshOperationManagedState,
    }
  }

  return { deletion, openDeleteDialog }
}
