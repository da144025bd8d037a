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
  /** "pending", "running", "success" or "failed"; empty while no conversion was asked for. */
  converStatus: string
}

type Side = 'src' | 'target'
const sides: readonly Side[] = ['src', 'target']

const newPane = (): PreviewPane => ({ url: '', converStatus: 'pending' })

/** The PDFs of both sides of a document. Other documents than PDFs are converted first, once. */
export function useDocumentConversion(record: () => RecordDetail) {
  const panes = reactive({ src: newPane(), target: newPane() })
  const recordId = computed(() => record().recordId)
  const reads = useLatestOnly()
  let turn = reads.begin()
  let pollTimer: ReturnType<typeof setTimeout> | undefined

  const readDetail = (signal: AbortSignal) =>
    fetchEntryDetail<RecordDetail>('web', 'doc', record(), { signal })

  /** A side is loaded when its state turns to "success", and then left alone. */
  function take(detail: Partial<RecordDetail>) {
    for (const side of sides) {
      const pane = panes[side]
      const converStatus = detail[`${side}ConvertStatus`] ?? ''
      const url = detail[`${side}PreviewUrl`] ?? ''
      const isReady = converStatus === 'success' && url !== ''
      if (isReady && !pane.url) pane.url = url
      // Without its address a converted side is not ready yet.
      pane.converStatus = converStatus === 'success' && !pane.url ? 'running' : converStatus
    }
  }

  async function init() {
    const own = restart()
    Object.assign(panes, { src: newPane(), target: newPane() })
    try {
      const detail = await readDetail(own.signal)
      if (!own.isLatest) return
      if (record().fileType === 'pdf') return showPdf(detail)
      take(detail)
    } catch (error) {
      if (!own.isLatest) return
      console.warn('The document cannot be shown:', error)
      for (const side of sides) panes[side].converStatus = 'failed'
      return
    }
    if (sides.some(side => !panes[side].converStatus)) return submit()
    pollWhileNeeded()
  }

  function showPdf({ srcPreviewUrl = '', targetPreviewUrl = '' }: RecordDetail) {
    const state = (url: string) => ({ url, converStatus: url ? 'success' : 'failed' })
    Object.assign(panes, { src: state(srcPreviewUrl), target: state(targetPreviewUrl) })
  }

  function restart() {
    clearTimeout(pollTimer)
    turn = reads.begin()
    return turn
  }

  async function submit() {
    const own = restart()
    // Tried again, a side is loading until the answer is there.
    for (const side of sides)
      if (panes[side].converStatus === 'failed') panes[side].converStatus = ''
    try {
      const data = dataOf(await docTransPdfConvert({ recordId: recordId.value }))
      if (!own.isLatest) return
      for (const side of sides) panes[side].url = ''
      take(data)
      // The reply names no addresses, so even a conversion that has ended is read from the details.
      if (sides.some(side => data[`${side}ConvertStatus`] === 'success')) await poll()
      else pollWhileNeeded()
    } catch (error) {
      if (!own.isLatest) return
      console.error('提交预览生成任务失败', error)
      for (const side of sides) panes[side].converStatus ||= 'failed'
    }
  }

  function pollWhileNeeded() {
    clearTimeout(pollTimer)
    if (sides.every(side => panes[side].converStatus === 'success')) return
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

  /** A PDF needs no conversion: its details are read again, and its pages with them. */
  const preloadPDFLoad = () => (record().fileType === 'pdf' ? init() : submit())

  watch(recordId, init, { immediate: true })
  onScopeDispose(() => clearTimeout(pollTimer))

  return { panes, preloadPDFLoad }
}
