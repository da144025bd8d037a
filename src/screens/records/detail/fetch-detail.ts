import { markRaw } from 'vue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { docTransProgress } from '../../foundation/api/documents'
import { RECORD_GONE } from '../../foundation/api/records'
import { RefusalError } from '../../foundation/request'
import { useDataCenterStore } from '../library/data-center-store'
import { fetchEntryDetail } from '../library/entry-detail'
import { type RecordDetail, withOwnScene } from './detail-model'

/**
 * A record in full. The filters of the library go with the request, since the service names the
 * neighbours within them.
 */
export async function fetchDetail(id: string, signal: AbortSignal) {
  const library = useDataCenterStore()
  const { activePlatform, isAiSimulList, listType, searchParams } = library
  const { searchKey, createTimeStart, createTimeEnd } = searchParams
  const type = isAiSimulList ? 'simul' : library.activeType
  const filter = { searchKey, createTimeStart, createTimeEnd, ...library.produceExtraParams() }
  const data = await fetchEntryDetail<RecordDetail>(
    activePlatform,
    type,
    { recordId: id, favorId: id },
    { filter, signal, ...(isAiSimulList && { variant: 'ai-simul' }) },
  )
  if (!data) throw new RefusalError(RECORD_GONE)
  // There may be thousands of lines, and they never change.
  for (const lines of [data.transResult, data.content, data.meetingText]) if (lines) markRaw(lines)
  // Reading a long one has taken a while: the screen may go on before it is drawn.
  await new Promise(resolve => setTimeout(resolve))
  const progress =
    listType === 'history' && data.scene === 'doc' ? await progressOf(data.recordId) : {}
  return withOwnScene({ ...data, ...progress })
}

/** A document's list entry may be older than its translation. */
async function progressOf(recordId: string) {
  const { code, data } = await docTransProgress({ recordIds: [recordId] })
  const entry = code === SUCCESS ? data?.[recordId] : undefined
  return entry ? { status: entry.status, progress: entry.progress } : {}
}
