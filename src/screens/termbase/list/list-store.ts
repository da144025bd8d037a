import { defineStore } from 'pinia'
import { ref } from 'vue'
import {
  exportHotwordBase,
  type GlossaryType,
  type Identifier,
  queryHotwordBases,
  type TerminologyBase,
} from '../../foundation/api/termbases'
import { forgetWithUser, holdOwner } from '../../foundation/belongings'
import { saveFile } from '../../foundation/files'
import { useLatestOnly } from '../../foundation/latest-only'
import type { ListState } from '../../foundation/list-state'
import { dataOf } from '../../foundation/request'
import { useRowSelection } from '../../foundation/row-selection'
import { whenLeft } from '../editor/open-editors'
import { isSelectable } from '../kinds'
import { MAX_CONTENT_COUNT } from '../limits'
import { DATA_ERROR, dataError, tellFailure } from '../replies'

const BASES_A_PAGE = 40

/** The user's termbases, and those ticked to be deleted. */
export const useTerminologyBaseListStore = defineStore('terminology-database-list', () => {
  const listLoads = useLatestOnly()
  const listStatus = ref<ListState>('waiting')
  const baseList = ref<TerminologyBase[]>([])
  const selection = useRowSelection(
    () => baseList.value.filter(isSelectable),
    ({ baseId }) => baseId,
  )

  async function initBaseList() {
    resetBaseList()
    listStatus.value = 'waiting'
    await refreshBaseList()
  }

  /** Loads the list again while the present one, if there is any, stays in sight. */
  async function refreshBaseList() {
    const turn = listLoads.begin()
    try {
      const reply = await queryHotwordBases({ pageNumber: 1, pageSize: BASES_A_PAGE })
      if (!turn.isLatest) return
      baseList.value = dataOf(reply) ?? []
      listStatus.value = 'known'
    } catch {
      const isAwaited = listStatus.value === 'waiting'
      if (turn.isLatest && isAwaited) listStatus.value = 'failed'
    }
  }

  function resetBaseList() {
    baseList.value = []
  }

  /**
   * Saves the terms as a workbook that can be filled in further and uploaded again, unless the user has
   * gone meanwhile.
   */
  async function exportBase(
    baseId: Identifier,
    name: string,
    isFYJ = false,
    fyjMaxCount = 0,
    glossaryType?: GlossaryType,
  ) {
    const isSameOwner = holdOwner()
    try {
      // An editor that was left a moment ago may still be sending terms.
      await whenLeft(baseId)
      const query = { baseId, ...(glossaryType && { glossaryType }) }
      const terms = dataOf(await exportHotwordBase(query)) ?? []
      const { writeTermSheet } = await import('@/common/term-sheet')
      const sheet = await writeTermSheet({
        terms,
        capacity: isFYJ ? fyjMaxCount : MAX_CONTENT_COUNT,
        isForDevice: isFYJ,
        hasTargets: glossaryType !== 'IAT',
      })
      if (isSameOwner()) await saveFile(sheet, `${name}.xlsx`)
    } catch (error) {
      if (isSameOwner()) tellFailure(error, { [DATA_ERROR]: dataError })
    }
  }

  // Nobody may find, or delete, what another user had there.
  forgetWithUser(() => {
    listLoads.cancel()
    resetBaseList()
    selection.cancelSelectAll()
  })

  return {
    listStatus,
    baseList,
    ...selection,
    initBaseList,
    refreshBaseList,
    resetBaseList,
    exportBase,
  }
})
