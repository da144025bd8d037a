import { defineStore } from 'pinia'
import { ref } from 'vue'
import {
  exportHotwordBase,
  type GlossaryType,
  type Identifier,
  queryHotwordBaseExtractList,
  queryHotwordBases,
  type TermExtractTask,
  type TerminologyBase,
} from '../../foundation/api/termbases'
import { forgetWithUser, holdOwner } from '../../foundation/belongings'
import { saveFile } from '../../foundation/files'
import { useLatestOnly } from '../../foundation/latest-only'
import { dataOf, type PagedReply } from '../../foundation/request'
import { useRowSelection } from '../../foundation/row-selection'
import { isSelectable } from '../kinds'
import { MAX_CONTENT_COUNT } from '../limits'
import { LoadStatus } from '../load-status'
import { DATA_ERROR, dataError, tellFailure } from '../replies'
import { whenSaved } from '../saving'

const BASES_A_PAGE = 40
const TASKS_A_PAGE = 20

interface ListPage<Entry> {
  pageSize: number
  currentPageNum: number
  /** All that the service has, not only those of the page. */
  total: number
  list: Entry[]
}

const emptyPage = (pageSize: number) => ({ pageSize, currentPageNum: 0, total: 0, list: [] })

const toPage = <Entry>(reply: PagedReply<Entry>): ListPage<Entry> => ({
  list: dataOf(reply) ?? [],
  pageSize: reply.pageSize ?? 0,
  currentPageNum: reply.pageNumber ?? 0,
  total: reply.total ?? 0,
})

/** The user's termbases, those ticked to be deleted, and the extractions that the service works on. */
export const useTerminologyBaseListStore = defineStore('terminology-database-list', () => {
  const listLoads = useLatestOnly()
  const taskLoads = useLatestOnly()
  const listStatus = ref<LoadStatus>(LoadStatus.loading)
  const baseList = ref<ListPage<TerminologyBase>>(emptyPage(BASES_A_PAGE))
  const { selectedIds: selectedBaseList, ...selection } = useRowSelection(
    () => baseList.value.list.filter(isSelectable),
    ({ baseId }) => baseId,
  )

  async function initBaseList() {
    resetBaseList()
    listStatus.value = LoadStatus.loading
    await refreshBaseList()
  }

  /** Loads the list again while the present one, if there is any, stays in sight. */
  async function refreshBaseList() {
    const turn = listLoads.begin()
    try {
      const reply = await queryHotwordBases({ pageNumber: 1, pageSize: BASES_A_PAGE })
      if (!turn.isLatest) return
      baseList.value = toPage(reply)
      listStatus.value = LoadStatus.loaded
    } catch {
      const isAwaited = listStatus.value === LoadStatus.loading
      if (turn.isLatest && isAwaited) listStatus.value = LoadStatus.failed
    }
  }

  function resetBaseList() {
    baseList.value = emptyPage(BASES_A_PAGE)
  }

  const extractingTaskStatus = ref<LoadStatus>(LoadStatus.loading)
  const extractingTaskList = ref<ListPage<TermExtractTask>>(emptyPage(TASKS_A_PAGE))

  async function initExtractingTaskList(pageNumber = 1) {
    const turn = taskLoads.begin()
    extractingTaskStatus.value = LoadStatus.loading
    try {
      const pageSize = extractingTaskList.value.pageSize || TASKS_A_PAGE
      const reply = await queryHotwordBaseExtractList({ pageNumber, pageSize })
      if (!turn.isLatest) return
      extractingTaskList.value = toPage(reply)
      extractingTaskStatus.value = LoadStatus.loaded
    } catch (error) {
      if (!turn.isLatest) return
      extractingTaskStatus.value = LoadStatus.failed
      tellFailure(error)
    }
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
      const glossary = { baseId, ...(glossaryType && { glossaryType }) }
      // Nobody would notice what the file lacks.
      await whenSaved([baseId])
      const terms = dataOf(await exportHotwordBase(glossary)) ?? []
      const { writeTermSheet } = await import('@/common/term-sheet')
      const sheet = await writeTermSheet({
        terms,
        capacity: isFYJ ? fyjMaxCount : MAX_CONTENT_COUNT,
        isForDevice: isFYJ,
        hasTargets: glossaryType !== 'IAT',
      })
      if (isSameOwner()) saveFile(sheet, `${name}.xlsx`)
    } catch (error) {
      if (isSameOwner()) tellFailure(error, { [DATA_ERROR]: dataError })
    }
  }

  // Nobody may find, or delete, what another user had there.
  forgetWithUser(() => {
    listLoads.cancel()
    taskLoads.cancel()
    resetBaseList()
    extractingTaskList.value = emptyPage(TASKS_A_PAGE)
    selection.cancelSelectAll()
  })

  return {
    listStatus,
    baseList,
    selectedBaseList,
    ...selection,
    initBaseList,
    refreshBaseList,
    resetBaseList,
    extractingTaskStatus,
    extractingTaskList,
    initExtractingTaskList,
    exportBase,
  }
})
