import { shallowRef } from 'vue'
import {
  deleteHotwordBases,
  getHotwordBaseDetailInfo,
  type Identifier,
  type TerminologyBase,
} from '../../foundation/api/termbases'
import { useLatestOnly } from '../../foundation/latest-only'
import { reporter } from '../../foundation/reporter'
import type { Deletion } from '../deletion'
import { isDeletable, isFrozen, isManaged } from '../kinds'
import { baseOf, tellFailure } from '../replies'
import { whenSaved } from '../saving'
import { useTerminologyBaseListStore } from './list-store'

/** Deletes termbases once the service has said that they may go and the user has confirmed it. */
export function useBaseDeletion() {
  const store = useTerminologyBaseListStore()
  const deletion = shallowRef<Deletion>()
  const questions = useLatestOnly()
  /** The termbases of which the service is to say whether they may go. */
  const checkedIds = shallowRef<Identifier[]>([])

  const listed = (baseId: Identifier) =>
    store.baseList.list.find(base => `${base.baseId}` === `${baseId}`)
  const deletable = (ids: Identifier[]) =>
    ids.filter(id => {
      const base = listed(id)
      return base && isDeletable(base)
    })

  function update(detail: TerminologyBase) {
    const base = listed(detail.baseId)
    if (!base) return
    base.available = !isFrozen(detail)
    base.operationManaged = isManaged(detail)
  }

  async function openDeleteDialog(ids: Identifier[]) {
    const wanted = deletable(ids)
    if (wanted.length === 0) return
    const turn = questions.begin()
    checkedIds.value = wanted
    try {
      const replies = await Promise.all(wanted.map(baseId => getHotwordBaseDetailInfo({ baseId })))
      for (const detail of replies.map(baseOf)) update(detail)
    } catch (error) {
      if (turn.isLatest) tellFailure(error)
      return
    } finally {
      if (turn.isLatest) checkedIds.value = []
    }
    // The user may be answering the question about others by now.
    if (!turn.isLatest) return
    const kept = deletable(wanted)
    if (kept.length === 0) return
    reporter('J001')('click_listdata_delete')
    deletion.value = {
      async send() {
        // Terms that are still on their way would be refused, and the user told of each.
        await whenSaved(kept)
        return deleteHotwordBases({ baseIds: kept })
      },
      close: closeDeleteDialog,
      onOperationManaged: () => refreshOperationManagedState(kept),
    }
  }

  function closeDeleteDialog(isDeleted?: boolean) {
    deletion.value = undefined
    if (isDeleted === false) return
    void store.initBaseList()
    store.cancelSelectAll()
  }

  /** The service keeps some of them by now: the list is to show it. */
  async function refreshOperationManagedState(ids: Identifier[]) {
    try {
      await Promise.all(
        ids.map(async baseId => {
          const { data } = await getHotwordBaseDetailInfo({ baseId })
          if (data) update(data)
        }),
      )
    } catch (error) {
      return tellFailure(error)
    }
    await store.initBaseList()
    store.cancelSelectAll()
  }

  return { deletion, checkedIds, openDeleteDialog }
}
