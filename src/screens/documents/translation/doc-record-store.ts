import { defineStore } from 'pinia'
import { onScopeDispose, ref } from 'vue'
import { type DocTransStatus, shownStatus } from '../../foundation/api/documents'
import {
  deleteRecordApi,
  fetchRecordDetail,
  fetchRecordList,
  isGone,
} from '../../foundation/api/records'
import { followAccount } from '../../foundation/belongings'
import type { DocumentFiles } from '../../foundation/document-files'
import { useDocumentProgress } from '../../foundation/document-progress'
import { showFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import type { ListState } from '../../foundation/list-state'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'

const POLL_PERIOD = 10_000
const LIST_SIZE = 20

export interface DocTransRecord {
  recordId: string
  title: string
  fileType: string
  filePage?: number
  fileSize?: number
  transStatus: DocTransStatus
  progress: number
  srcLang: string
  targetLang: string
  imgTrans?: boolean
  pdfCompare?: boolean
  modelType: string
}

/** The translated documents of the signed-in user, and how far the others have come. */
export const useDocTransRecordStore = defineStore('doc-trans-record', () => {
  const user = useUserStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const recordList = ref<DocTransRecord[]>([])
  /** After a failed load, what is shown may lack what was submitted since. */
  const listState = ref<ListState>('waiting')
  const loads = useLatestOnly()
  const progress = useDocumentProgress({
    documents: () => recordList.value,
    period: POLL_PERIOD,
    reload: () => void reload(),
    tooOften: 'docTranslate.frequentOperateWarn',
  })

  /** Answers still arrive when the page has gone, and nothing is to begin again then. */
  let isShown = false

  /** For the page when it opens. */
  function initRecords() {
    isShown = true
    return reload()
  }

  async function reload() {
    if (!user.isLoggedIn || !isShown) return
    const turn = loads.begin()
    // An empty list may have got its first document meanwhile.
    if (recordList.value.length === 0) listState.value = 'waiting'
    try {
      const search = { pageSize: LIST_SIZE, platform: ['Web'] }
      const reply = await fetchRecordList<DocTransRecord>('Web', 'doc', search, {
        signal: turn.signal,
      })
      if (!turn.isLatest) return
      const records = dataOf(reply) ?? []
      listState.value = 'known'
      // The list doesn't tell how far they are, and their bars shall not jump back until that is told.
      const known = new Map(
        recordList.value.map(({ recordId, transStatus, progress }) => [
          recordId,
          transStatus === 'running' ? progress : 0,
        ]),
      )
      recordList.value = records.map(record => ({
        ...record,
        transStatus: shownStatus(record.transStatus),
        progress: known.get(record.recordId) ?? 0,
      }))
      progress.follow(recordList.value)
    } catch (error) {
      if (!turn.isLatest) return
      listState.value = 'failed'
      showFailure(error)
    }
  }

  /** Also ends a load whose end would begin to poll again. */
  function stop() {
    loads.cancel()
    progress.stop()
  }

  /** For the page when it closes. */
  function stopPolling() {
    isShown = false
    stop()
  }

  function showLoss(error: unknown) {
    showFailure(isGone(error) ? globalLocaleMsg('common.dataNotFound') : error)
  }

  async function deleteTransRecord(recordId: string) {
    try {
      dataOf(await deleteRecordApi('web', { recordIds: [recordId], platform: ['Web'] }))
      toast.success(globalLocaleMsg('docTranslate.deleteSuccess'))
      recordList.value = recordList.value.filter(record => record.recordId !== recordId)
    } catch (error) {
      showLoss(error)
    }
    // Also after a failure: the service may have deleted it all the same.
    void reload()
  }

  async function getRecordDetail(recordId: string) {
    try {
      return dataOf(await fetchRecordDetail<DocumentFiles>('web', 'doc', { recordId }))
    } catch (error) {
      if (isGone(error)) void reload()
      showLoss(error)
      return undefined
    }
  }

  followAccount({
    clear: () => {
      stop()
      recordList.value = []
      listState.value = 'waiting'
    },
    load: reload,
  })
  onScopeDispose(stop)

  return {
    recordList,
    listState,
    initRecords,
    reload,
    retry: progress.retry,
    deleteTransRecord,
    getRecordDetail,
    stopPolling,
  }
})
