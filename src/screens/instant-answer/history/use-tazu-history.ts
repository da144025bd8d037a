/*
 * Holds the state behind the list of past sessions: one page of rows, its load status, the
 * selection and the running exports. The page number drives it: a watcher clears the selection and
 * loads the page, at first use and after each change. Loads may overlap, and only the latest may
 * write its result. Deleting goes through the same path, by moving to another page or loading the
 * present one again.
 */
import { ref, shallowRef, watch } from 'vue'
import { isGone } from '../../foundation/api/records'
import { showFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { useRowSelection } from '../../foundation/row-selection'
import { useRunning } from '../../foundation/running'
import { toast } from '../../foundation/toast'
import { reportTazu } from '../report'
import {
  deleteInterviewHistorySession,
  getInterviewHistoryDetail,
  getInterviewHistorySessions,
  type InterviewHistorySession,
} from './history-api'
import { exportSessionFile, type FileKind } from './session-files'

export interface TazuHistoryItem {
  recordId: string
  title: string
  /** Whole seconds; 0 when unknown. */
  duration: number
  /** When the session ended, in milliseconds since 1970; 0 when unknown. */
  endedAt: number
}

const PAGE_SIZE = 20

export function transformSessionToHistoryItem({
  sessionUid,
  scene = '',
  startedAt = 0,
  endedAt = 0,
}: InterviewHistorySession): TazuHistoryItem {
  // From 1,000 to 62,900 ms is 61.9 seconds, kept as 61. The check for both ends keeps a session
  // without a start from seeming to last since 1970.
  const duration = startedAt && endedAt ? Math.floor((endedAt - startedAt) / 1000) : 0
  return { recordId: sessionUid, title: scene, duration, endedAt }
}

const text = (key: string) => useI18nMessageGlobal().globalLocaleMsg(`tazu.${key}`)

/** The user's past sessions, page by page, and what can be done with them. */
export function useTazuHistory() {
  const pageNumber = ref(1)
  const list = shallowRef<TazuHistoryItem[]>([])
  const total = ref(0)
  const loadStatus = ref<'loading' | 'success' | 'error'>('loading')
  const selection = useRowSelection(
    () => list.value.map(({ recordId }) => recordId),
    recordId => recordId,
  )
  const exports = { audio: useRunning(), doc: useRunning() }
  const loads = useLatestOnly()
  // Lets deleteRecord await a load that it sets off only indirectly, by changing the page number.
  let loaded: Promise<void> | undefined

  // A failed request ends in loadStatus and not in a rejection, so callers can await this without
  // a catch; the rows loaded before stay in the list.
  async function updateRecord() {
    const turn = loads.begin()
    loadStatus.value = 'loading'
    try {
      const page = { page: pageNumber.value, pageSize: PAGE_SIZE }
      const reply = await getInterviewHistorySessions(page, turn.signal)
      if (!turn.isLatest) return
      const items = reply.items ?? []
      // Another device may have emptied the last pages.
      const lastPage = Math.max(1, Math.ceil(reply.total / PAGE_SIZE))
      // With 41 sessions the last page is ceil(41 / 20) = 3, so an empty page 4 leads to page 3.
      // The new number sets off the watcher, whose load takes over, and this one leaves list and
      // status alone. Page 1 may be empty: the maximum with 1 stops the search there.
      if (items.length === 0 && pageNumber.value > lastPage) {
        pageNumber.value = lastPage
        return
      }
      total.value = reply.total
      list.value = items.map(transformSessionToHistoryItem)
      loadStatus.value = 'success'
    } catch {
      if (turn.isLatest) loadStatus.value = 'error'
    }
  }

  // The sync flush puts the new load into "loaded" before the line after a page change runs;
  // deleteRecord relies on this when it awaits it.
  watch(
    pageNumber,
    () => {
      selection.cancelSelectAll()
      loaded = updateRecord()
    },
    { immediate: true, flush: 'sync' },
  )

  async function deleteRecord(recordIds: string[]) {
    if (recordIds.length === 0) return
    reportTazu('click_delete_tazuhistory')
    try {
      await deleteInterviewHistorySession(recordIds)
    } catch (error) {
      showFailure(error)
      // Deleted by a try whose answer got lost, or on another device.
      if (isGone(error)) await updateRecord()
      return
    }
    toast.success(text('deleteSuccess'))
    // Judged by the rows still shown: if all of page 3 is deleted, page 2 is loaded through the
    // watcher.
    const isEmptied = list.value.every(({ recordId }) => recordIds.includes(recordId))
    if (isEmptied && pageNumber.value > 1) pageNumber.value -= 1
    else loaded = updateRecord()
    // What is gone still stands there until then.
    await loaded
  }

  // The rows carry no file addresses, so the details are requested for each export.
  const exportFile = (recordId: string, kind: FileKind) =>
    exports[kind].run(() => {
      reportTazu(kind === 'audio' ? 'click_downloadvideo_list' : 'click_downloadtext_list')
      return exportSessionFile(kind, () => getInterviewHistoryDetail(recordId))
    }, recordId)

  const isExporting = (recordId: string) =>
    exports.audio.isRunning(recordId) || exports.doc.isRunning(recordId)

  return {
    pageNumber,
    pageSize: PAGE_SIZE,
    list,
    total,
    loadStatus,
    selectedIds: selection.selectedIds,
    isMultiSelectMode: selection.isAnySelect,
    isAllSelected: selection.isAllSelected,
    toggleSelection: selection.toggleRowSelect,
    toggleSelectAll: selection.toggleAllSelect,
    cancelMultiSelect: selection.cancelSelectAll,
    updateRecord,
    deleteRecord,
    exportFile,
    isExporting,
  }
}
