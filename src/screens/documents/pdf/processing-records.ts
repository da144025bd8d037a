import { onScopeDispose, reactive, ref, watch } from 'vue'
import { shownStatus } from '../../foundation/api/documents'
import { isGone } from '../../foundation/api/records'
import { followAccount } from '../../foundation/belongings'
import { showFailure } from '../../foundation/failure'
import { downloadRemoteFileByBlob } from '../../foundation/files'
import { useLatestOnly } from '../../foundation/latest-only'
import type { ListState } from '../../foundation/list-state'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import {
  type FormatConvertRecord,
  fileConvertDelete,
  fileConvertDetail,
  fileConvertList,
  pdfHandleRetry,
} from './api'
import { showToolFailure } from './submission'

const PERIOD = 10_000
export const PAGE_SIZE = 10
/** The service doesn't tell how far it is. */
const RUNNING_PROGRESS = 50

/** The results of the PDF tools, a page at a time, as fresh as ten seconds. */
export function useFormatConvertRecord() {
  const user = useUserStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const loads = useLatestOnly()

  const pageNumber = ref(1)
  const recordList = reactive({
    total: 0,
    list: [] as FormatConvertRecord[],
    state: 'waiting' as ListState,
  })
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false

  /** Loads the page that is shown now, and again some time later; only the latest load may fill it. */
  async function updateRecord() {
    clearTimeout(timer)
    if (!user.isLoggedIn || isOver) return
    const turn = loads.begin()
    try {
      const page = { pageSize: PAGE_SIZE, pageNumber: pageNumber.value }
      const reply = await fileConvertList(page, turn.signal)
      if (!turn.isLatest) return
      const records = dataOf(reply) ?? []
      const { total = 0 } = reply
      recordList.state = 'known'
      recordList.total = total
      recordList.list = records.map(record => {
        const status = shownStatus(record.status)
        return { ...record, status, ...(status === 'running' && { progress: RUNNING_PROGRESS }) }
      })
      // The last record of the last page has gone.
      const last = Math.max(1, Math.ceil(total / PAGE_SIZE))
      if (pageNumber.value > last) pageNumber.value = last
    } catch {
      if (!turn.isLatest) return
      recordList.state = 'failed'
      showFailure()
    }
    if (turn.isLatest) timer = setTimeout(updateRecord, PERIOD)
  }

  /** For whoever turns to the records: an empty list may have got its first one meanwhile. */
  function refresh() {
    if (recordList.total === 0) recordList.state = 'waiting'
    return updateRecord()
  }

  /** From the first page. */
  function initRecords() {
    if (pageNumber.value === 1) void refresh()
    else pageNumber.value = 1
  }

  async function retry({ recordId }: FormatConvertRecord) {
    try {
      dataOf(await pdfHandleRetry({ recordId }))
      void updateRecord()
    } catch (error) {
      showToolFailure(error)
    }
  }

  function showLoss(error: unknown) {
    if (!isGone(error)) return showFailure(error)
    initRecords()
    showFailure(globalLocaleMsg('common.dataNotFound'))
  }

  async function deleteRecord(recordId: string) {
    try {
      dataOf(await fileConvertDelete({ recordId }))
      toast.success(globalLocaleMsg('docTranslate.deleteSuccess'))
      const left = recordList.list.filter(record => record.recordId !== recordId)
      recordList.total -= recordList.list.length - left.length
      recordList.list = left
      void updateRecord()
    } catch (error) {
      showLoss(error)
    }
  }

  async function downloadFile({ recordId, title, fileType }: FormatConvertRecord) {
    try {
      const file = dataOf(await fileConvertDetail({ recordId }))
      if (!file?.fileUrl) return showFailure()
      const saving = downloadRemoteFileByBlob(file.fileUrl, `${title}.${fileType}`)
      await saving.catch(() => {
        throw new Error(globalLocaleMsg('formatConvert.pleaseRetry'))
      })
    } catch (error) {
      showLoss(error)
    }
  }

  watch(pageNumber, refresh)
  followAccount({
    clear: () => {
      loads.cancel()
      pageNumber.value = 1
      Object.assign(recordList, { total: 0, list: [], state: 'waiting' })
    },
    load: initRecords,
  })
  onScopeDispose(() => {
    isOver = true
    clearTimeout(timer)
  })

  return {
    pageNumber,
    recordList,
    initRecords,
    refresh,
    retry,
    deleteRecord,
    downloadFile,
  }
}
