import { defineStore } from 'pinia'
import { onScopeDispose, ref } from 'vue'
import {
  docTransProgress,
  docTransSubmit,
  type ShownStatus,
  shownStatus,
} from '../../foundation/api/documents'
import {
  deleteRecordApi,
  fetchRecordDetail,
  fetchRecordList,
  RECORD_GONE,
} from '../../foundation/api/records'
import { followAccount } from '../../foundation/belongings'
import { showFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import type { ListState } from '../../foundation/list-state'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { type ApiReply, dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'

const TOO_OFTEN = '100004'
const POLL_PERIOD = 10_000
const LIST_SIZE = 20

export interface DocTransRecord {
  recordId: string
  title: string
  fileType: string
  filePage?: number
  fileSize: number
  transStatus: ShownStatus
  progress: number
  srcLang: string
  targetLang: string
  imgTrans?: boolean
  pdfCompare?: boolean
  modelType: string
}

/** Where the translated document can be had, in each of its forms. */
export interface DocTransRecordDetail {
  wordUrl?: string
  excelUrl?: string
  pptUrl?: string
  pdfUrl?: string
}

/** The translated documents of the signed-in user, and how far the others have come. */
export const useDocTransRecordStore = defineStore('doc-trans-record', () => {
  const user = useUserStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const recordList = ref<DocTransRecord[]>([])
  /** After a failed load, what is shown may lack what was submitted since. */
  const listState = ref<ListState>('waiting')
  const loads = useLatestOnly()
  const progressQueries = useLatestOnly()
  let timer: ReturnType<typeof setInterval> | undefined

  /** Fails with the text that the user is to read. */
  function requireSuccess<Data>(reply: ApiReply<Data>) {
    if (reply.code === RECORD_GONE) throw new Error(globalLocaleMsg('common.dataNotFound'))
    return dataOf(reply)
  }

  async function initRecords() {
    if (!user.isLoggedIn) return
    const turn = loads.begin()
    // An empty list may have got its first document meanwhile.
    if (recordList.value.length === 0) listState.value = 'waiting'
    try {
      const search = { pageSize: LIST_SIZE, platform: ['Web'] }
      const reply = await fetchRecordList<DocTransRecord>('Web', 'doc', search, {
        signal: turn.signal,
      })
      if (!turn.isLatest) return
      const records = requireSuccess(reply) ?? []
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
      await updateProgress(recordList.value.map(({ recordId }) => recordId))
      if (turn.isLatest) startPolling()
    } catch (error) {
      if (!turn.isLatest) return
      listState.value = 'failed'
      showFailure(error)
    }
  }

  async function updateProgress(recordIds: string[]) {
    if (recordIds.length === 0) return
    const turn = progressQueries.begin()
    try {
      const reply = await docTransProgress({ recordIds })
      if (!turn.isLatest) return
      const states = requireSuccess(reply) ?? {}
      for (const record of recordList.value) {
        const { status, progress } = states[record.recordId] ?? {}
        if (status === undefined) continue
        record.transStatus = shownStatus(status)
        record.progress = Number.parseInt(progress ?? '', 10) || 0
      }
    } catch (error) {
      if (turn.isLatest) showFailure(error)
    }
  }

  function startPolling() {
    clearInterval(timer)
    timer = setInterval(() => {
      const running = recordList.value.filter(({ transStatus }) => transStatus === 'running')
      void updateProgress(running.map(({ recordId }) => recordId))
    }, POLL_PERIOD)
  }

  /** Also ends a load whose end would begin to poll again. */
  function stopPolling() {
    loads.cancel()
    progressQueries.cancel()
    clearInterval(timer)
  }

  async function retry(record: DocTransRecord) {
    const { recordId, srcLang, targetLang, modelType } = record
    try {
      const reply = await docTransSubmit({
        recordIds: [recordId],
        srcLang,
        targetLang,
        img: Boolean(record.imgTrans),
        pdfCompare: Boolean(record.pdfCompare),
        modelType,
      })
      const [refused] = requireSuccess(reply) ?? []
      if (refused) {
        void initRecords()
        const isTooOften = refused.failedCode === TOO_OFTEN
        throw new Error(
          isTooOften ? globalLocaleMsg('docTranslate.frequentOperateWarn') : refused.failedReason,
        )
      }
      // A reply on its way tells of the attempt before.
      progressQueries.cancel()
      const listed = recordList.value.find(one => one.recordId === recordId)
      if (listed) Object.assign(listed, { transStatus: 'running', progress: 0 })
    } catch (error) {
      showFailure(error)
    }
  }

  async function deleteTransRecord(recordId: string) {
    try {
      requireSuccess(await deleteRecordApi('web', { recordIds: [recordId], platform: ['Web'] }))
      toast.success(globalLocaleMsg('docTranslate.deleteSuccess'))
      recordList.value = recordList.value.filter(record => record.recordId !== recordId)
    } catch (error) {
      showFailure(error)
    }
    // Also after a failure: the service may have deleted it all the same.
    void initRecords()
  }

  async function getRecordDetail(recordId: string) {
    try {
      const reply = await fetchRecordDetail<DocTransRecordDetail>('web', 'doc', { recordId })
      if (reply.code === RECORD_GONE) void initRecords()
      return requireSuccess(reply)
    } catch (error) {
      showFailure(error)
      return undefined
    }
  }

  followAccount({
    clear: () => {
      stopPolling()
      recordList.value = []
      listState.value = 'waiting'
    },
    load: initRecords,
  })
  onScopeDispose(stopPolling)

  return {
    recordList,
    listState,
    initRecords,
    retry,
    deleteTransRecord,
    getRecordDetail,
    stopPolling,
  }
})
