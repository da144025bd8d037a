import { shallowRef } from 'vue'
import { batchDeleteHotwordContent } from '../../foundation/api/termbases'
import type { Deletion } from '../deletion'
import type { TerminologyBaseDetail } from './detail-model'
import type { useTermEditing } from './term-editing'
import { isNew } from './terms'

/** Deletes the ticked terms once the user has confirmed it. */
export function useTermDeletion(
  model: TerminologyBaseDetail,
  { newTerms, kept }: Pick<ReturnType<typeof useTermEditing>, 'newTerms' | 'kept'>,
) {
  const deletion = shallowRef<Deletion>()

  function openDeleteDialog() {
    const glossary = model.openGlossary()
    const rows = model.list.value.filter(model.isSelected)
    const ids = () => rows.map(({ contentId }) => contentId)
    deletion.value = {
      async send() {
        // A new term that is still on its way would be stored after its deletion.
        await newTerms.settle(glossary, rows)
        await model.whenSent()
        const contentIds = ids().filter(contentId => !isNew({ contentId }))
        if (contentIds.length > 0) return batchDeleteHotwordContent({ ...glossary, contentIds })
      },
      close(isDeleted) {
        deletion.value = undefined
        if (isDeleted === undefined) void model.loadDetail()
        if (!isDeleted) return
        kept.forget(rows)
        model.deleteTerminologyContent(glossary, ids())
        model.cancelSelectAll()
      },
      onOperationManaged: model.refreshOperationManagedState,
    }
  }

  return { deletion, openDeleteDialog }
}
