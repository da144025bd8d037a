import { docTransProgress, docTransSubmit, shownStatus } from '../../foundation/api/documents'
import { showFailure } from '../../foundation/failure'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { holdLogin } from '../../foundation/same-login'
import { toast } from '../../foundation/toast'
import type { RecordLists } from './record-lists'
import type { TranslationRecord } from './record-model'

const TOO_OFTEN = '100004'
const PERIOD = 5000
const MOST_AT_ONCE = 20

/** Follows the documents of the list that are still being translated, and begins failed ones again. */
export function createDocumentProgress(lists: RecordLists) {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  let timer: ReturnType<typeof setInterval> | undefined
  /** What was asked before a document began anew tells nothing about it. */
  const begunAt = new Map<string, number>()
  const beginning = new Set<string>()

  function ask() {
    const running = lists.recordList.value.flatMap(({ scene, transStatus, recordId }) =>
      scene === 'doc' && transStatus === 'running' ? recordId : [],
    )
    for (let start = 0; start < running.length; start += MOST_AT_ONCE) {
      void update(running.slice(start, start + MOST_AT_ONCE))
    }
  }

  async function update(recordIds: string[]) {
    const isSameLogin = holdLogin()
    const askedAt = performance.now()
    try {
      const reply = await docTransProgress({ recordIds })
      if (!isSameLogin()) return
      const states = dataOf(reply)
      for (const record of lists.recordList.value) {
        const state = states?.[record.recordId]
        if (!state || (begunAt.get(record.recordId) ?? 0) > askedAt) continue
        record.transStatus = shownStatus(state.status)
        record.progress = Number.parseInt(state.progress, 10) || 0
      }
    } catch (error) {
      if (isSameLogin()) showFailure(error)
    }
  }

  function startDocPolling() {
    stopDocPolling()
    ask()
    timer = setInterval(ask, PERIOD)
  }

  function stopDocPolling() {
    clearInterval(timer)
    timer = undefined
  }

  /** `onFailure` runs when the service wants to be asked less often. */
  async function retryDocTrans(record: TranslationRecord, onFailure?: () => void) {
    const { recordId, srcLang, targetLang, imgTrans, pdfCompare, modelType = '' } = record
    if (beginning.has(recordId)) return
    beginning.add(recordId)
    try {
      const reply = await docTransSubmit({
        recordIds: [recordId],
        srcLang,
        targetLang,
        img: Boolean(imgTrans),
        pdfCompare: Boolean(pdfCompare),
        modelType,
      })
      const [refused] = dataOf(reply) ?? []
      if (!refused) {
        begunAt.set(recordId, performance.now())
        const entry = lists.recordList.value.find(one => one.recordId === recordId)
        if (entry) Object.assign(entry, { transStatus: 'running', progress: 0 })
        return
      }
      lists.reloadIfShown()
      if (refused.failedCode !== TOO_OFTEN) throw new Error(refused.failedReason)
      onFailure?.()
      toast.error(globalLocaleMsg('dataCenter.frequentOperateWarn'))
    } catch (error) {
      showFailure(error)
    } finally {
      beginning.delete(recordId)
    }
  }

  return { startDocPolling, stopDocPolling, retryDocTrans }
}
