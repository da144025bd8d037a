import { defineStore } from 'pinia'
import { onScopeDispose, ref, watch } from 'vue'
import { docTransProgress, docTransSubmit } from '../../foundation/api/documents'
import {
  deleteRecordApi,
  fetchRecordDetail,
  fetchRecordList,
  RECORD_GONE,
} from '../../foundation/api/records'
import { useLatestOnly } from '../../foundation/latest-only'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { type ApiReply, isCanceled } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'

const SUCCESS = '000000'
const TOO_OFTEN = '100004'
const POLL_PERIOD = 10_000
const LIST_SIZE = 20

export type DocTransStatus = 'running' | 'success' | 'failed'

export interface DocTransRecord {
  recordId: string
  title: string
  fileType: string
  filePage?: number
  fileSize: number
  transStatus: DocTransStatus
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

/** The service's states as the lists show them; one that is not known stays as it is. */
const shownStatus = (status: string) =>
  (({ pending: 'running', abnormal: 'failed' })[status] ?? status) as DocTransStatus

/** The translated documents of the signed-in user, and how far the others have come. */
export const useDocTransRecordStore = defineStore('doc-trans-record', () => {
  const user = useUserStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const recordList = ref<DocTransRecord[]>([])
  const loads = useLatestOnly()
  const progressQueries = useLatestOnly()
  let timer: ReturnType<typeof setInterval> | undefined

  /** Fails with the text that the user is to read. */
  function requireSuccess<Data>({ code, desc, data }: ApiReply<Data>) {
    if (code === RECORD_GONE) throw new Error(globalLocaleMsg('common.dataNotFound'))
    if (code !== SUCCESS) throw new Error(desc)
    return data
  }

  function showFailure(error: unknown) {
    if (isCanceled(error)) return
    const { message } = error as Error
    toast.error(message || globalLocaleMsg('common.networkErrorWarn'))
  }

  async function initRecords() {
    if (!user.isLoggedIn) return
    const turn = loads.begin()
    try {
      const search = { pageSize: LIST_SIZE, platform: ['Web'] }
      const reply = await fetchRecordList<DocTransRecord>('Web', 'doc', search, {
        signal: turn.signal,
      })
      if (!turn.isLatest) return
      const records = requireSuccess(reply) ?? []
      recordList.value = records.map(record => ({
        ...record,
        transStatus: shownStatus(record.transStatus),
        progress: 0,
      }))
      await updateProgress(recordList.value.map(({ recordId }) => recordId))
      if (turn.isLatest) startPolling()
    } catch (error) {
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
    stopPolling()
    timer = setInterval(() => {
      const running = recordList.value.filter(({ transStatus }) => transStatus === 'running')
      void updateProgress(running.map(({ recordId }) => recordId))
    }, POLL_PERIOD)
  }

  function stopPolling() {
    clearInterval(timer)
    timer = undefined
  }

  /** Also ends a load whose end would begin to poll again. */
  function leave() {
    loads.cancel()
    progressQueries.cancel()
    stopPolling()
  }

  async function retry({
    recordId,
    srcLang,
    targetLang,
    imgTrans,
    pdfCompare,
    modelType,
  }: DocTransRecord) {
    try {
      const reply = await docTransSubmit({
        recordIds: [recordId],
        srcLang,
        targetLang,
        img: Boolean(imgTrans),
        pdfCompare: Boolean(pdfCompare),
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
      const record = recordList.value.find(one => one.recordId === recordId)
      if (record) Object.assign(record, { transStatus: 'running', progress: 0 })
    } catch (error) {
      showFailure(error)
    }
  }

  async function deleteTransRecord(recordId: string) {
    try {
      requireSuccess(await deleteRecordApi('web', { recordIds: [recordId], platform: ['Web'] }))
      toast.success(globalLocaleMsg('docTranslate.deleteSuccess'))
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

  // Whoever has two accounts chooses one after the sign-in; each has records of its own.
  watch([() => user.isLoggedIn, () => user.accountType], ([isLoggedIn]) => {
    if (isLoggedIn) return void initRecords()
    leave()
    recordList.value = []
  })
  onScopeDispose(leave)

  return {
    recordList,
    initRecords,
    retry,
    deleteTransRecord,
    getRecordDetail,
    stopPolling: leave,
  }
})
