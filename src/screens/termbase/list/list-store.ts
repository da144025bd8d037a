import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import {
  exportHotwordBase,
  type GlossaryType,
  type Identifier,
  queryHotwordBaseExtractList,
  queryHotwordBases,
  type TermExtractTask,
  type TerminologyBase,
} from '../../foundation/api/termbases'
import { forgetWithUser } from '../../foundation/belongings'
import { saveFile } from '../../foundation/files'
import { useLatestOnly } from '../../foundation/latest-only'
import { dataOf, type PagedReply } from '../../foundation/request'
import { whenLeft } from '../editor/open-editors'
import { isFrozen, isManaged, isSelectable } from '../kinds'
import { MAX_CONTENT_COUNT } from '../limits'
import { LoadStatus } from '../load-status'
import { DATA_ERROR, dataError, tellFailure } from '../replies'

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

const toPage = <Entry>(reply: PagedReply<Entry>) => ({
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
  const selectedBaseList = ref(new Set<Identifier>())

  const selectable = computed(() => baseList.value.list.filter(isSelectable))
  const isSelected = ({ baseId }: TerminologyBase) => selectedBaseList.value.has(baseId)
  const isAnySelect = computed(() => baseList.value.list.some(isSelected))
  const isIndeterminate = computed(
    () => selectedBaseList.value.size > 0 && !selectable.value.every(isSelected),
  )
  const isAllSelected = computed(
    () => selectable.value.length > 0 && selectable.value.every(isSelected),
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
      const kept = baseList.value.list.filter(base => !isManaged(base) && !isFrozen(base))
      const ids = new Set(kept.map(({ baseId }) => baseId))
      selectedBaseList.value = new Set([...selectedBaseList.value].filter(id => ids.has(id)))
    } catch {
      const isAwaited = listStatus.value === LoadStatus.loading
      if (turn.isLatest && isAwaited) listStatus.value = LoadStatus.failed
    }
  }

  function resetBaseList() {
    baseList.value = emptyPage(BASES_A_PAGE)
  }

  function addSelect(base: TerminologyBase) {
    if (isSelectable(base)) selectedBaseList.value.add(base.baseId)
  }

  const removeSelect = ({ baseId }: TerminologyBase) => selectedBaseList.value.delete(baseId)
  const selectAll = () => selectable.value.forEach(addSelect)
  const cancelSelectAll = () => selectedBaseList.value.clear()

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

  /** Saves the terms as a workbook that can be filled in further and uploaded again. */
  async function exportBase(
    baseId: Identifier,
    name: string,
    isFYJ = false,
    fyjMaxCount = 0,
    glossaryType?: GlossaryType,
  ) {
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
      await saveFile(sheet, `${name}.xlsx`)
    } catch (error) {
      tellFailure(error, { [DATA_ERROR]: dataError })
    }
  }

  // Nobody may find, or delete, what another user had there.
  forgetWithUser(() => {
    listLoads.cancel()
    taskLoads.cancel()
    resetBaseList()
    cancelSelectAll()
    extractingTaskList.value = emptyPage(TASKS_A_PAGE)
  })

  return {
    listStatus,
    baseList,
    selectedBaseList,
    isAnySelect,
    isIndeterminate,
    isAllSelected,
    initBaseList,
    refreshBaseList,
    resetBaseList,
    addSelect,
    removeSelect,
    selectAll,
    cancelSelectAll,
    extractingTaskStatus,
    extractingTaskList,
    initExtractingTaskList,
    exportBase,
  }
})
