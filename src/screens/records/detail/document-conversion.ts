import { computed, onScopeDispose, reactive, watch } from 'vue'
import { docTransPdfConvert } from '../../foundation/api/documents'
import { useLatestOnly } from '../../foundation/latest-only'
import { dataOf } from '../../foundation/request'
import { fetchEntryDetail } from '../library/entry-detail'
import type { RecordDetail } from './detail-model'

const PERIOD = 5000

export interface PreviewPane {
  /** Address of the PDF that is shown. */
  url: string
  /** "pending", "running", "success" or "failed"; empty until it is known. */
  converStatus: string
}

type Side = 'src' | 'target'
const sides: readonly Side[] = ['src', 'target']

const newPane = (): PreviewPane => ({ url: '', converStatus: '' })

/** The PDFs of both sides of a document. Other documents than PDFs are converted first, once. */
export function useDocumentConversion(record: () => RecordDetail) {
  const panes = reactive({ src: newPane(), target: newPane() })
  const recordId = computed(() => record().recordId)
  const reads = useLatestOnly()
  let turn = reads.begin()
  let pollTimer: ReturnType<typeof setTimeout> | undefined

  const readDetail = (signal: AbortSignal) =>
    fetchEntryDetail<RecordDetail>('web', 'doc', record(), { signal })

  /** A side that has its address is left alone. */
  const missing = () => sides.filter(side => !panes[side].url)

  function take(detail: Partial<RecordDetail>) {
    for (const side of missing()) {
      const pane = panes[side]
      pane.converStatus = detail[`${side}ConvertStatus`] ?? ''
      if (pane.converStatus !== 'success') continue
      pane.url = detail[`${side}PreviewUrl`] ?? ''
      // Without its address a converted side is not ready yet.
      if (!pane.url) pane.converStatus = 'running'
    }
  }

  async function load() {
    const own = restart()
    try {
      const detail = await readDetail(own.signal)
      if (!own.isLatest) return
      if (record().fileType === 'pdf') return showPdf(detail)
      take(detail)
    } catch (error) {
      if (!own.isLatest) return
      console.warn('The document cannot be shown:', error)
      for (const side of sides) panes[side].converStatus ||= 'failed'
      return
    }
    if (sides.some(side => !panes[side].converStatus)) return submit()
    pollWhileNeeded()
  }

  function showPdf(detail: RecordDetail) {
    for (const side of missing()) {
      const url = detail[`${side}PreviewUrl`] ?? ''
      panes[side] = { url, converStatus: url ? 'success' : 'failed' }
    }
  }

  function restart() {
    clearTimeout(pollTimer)
    turn = reads.begin()
    return turn
  }

  async function submit() {
    const own = restart()
    try {
      const data = dataOf(await docTransPdfConvert({ recordId: recordId.value }))
      if (!own.isLatest) return
      take(data)
      // The reply names no addresses, so even a conversion that has ended is read from the details.
      if (sides.some(side => data[`${side}ConvertStatus`] === 'success')) await poll()
      else pollWhileNeeded()
    } catch (error) {
      if (!own.isLatest) return
      console.error('提交预览生成任务失败', error)
      for (const side of sides) panes[side].converStatus ||= 'failed'
      // The other side may still be on its way.
      if (missing().some(side => panes[side].converStatus !== 'failed')) pollWhileNeeded()
    }
  }

  function pollWhileNeeded() {
    clearTimeout(pollTimer)
    if (missing().length === 0) return
    pollTimer = setTimeout(poll, PERIOD)
  }

  async function poll() {
    const own = turn
    try {
      const detail = await readDetail(own.signal)
      if (own.isLatest) take(detail)
    } catch (error) {
      if (own.isLatest) console.error('轮询文档预览详情失败', error)
    }
    if (own.isLatest) pollWhileNeeded()
  }

  /** Tries the failed sides again. A PDF needs no conversion: only its details are read again. */
  function preloadPDFLoad() {
    for (const side of sides) if (panes[side].converStatus === 'failed') panes[side] = newPane()
    return record().fileType === 'pdf' ? load() : submit()
  }

  watch(
    recordId,
    () => {
      Object.assign(panes, { src: newPane(), target: newPane() })
      void load()
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(pollTimer))

  return { panes, preloadPDFLoad }
}
