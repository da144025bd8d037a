import { markRaw } from 'vue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { docTransProgress } from '../../foundation/api/documents'
import { fetchFavorDetail, fetchRecordDetail, RECORD_GONE } from '../../foundation/api/records'
import { dataOf, RefusalError } from '../../foundation/request'
import type { useDataCenterStore } from '../library/data-center-store'
import { type RecordDetail, withOwnScene } from './detail-model'

type Library = Pick<
  ReturnType<typeof useDataCenterStore>,
  | 'activePlatform'
  | 'activeType'
  | 'listType'
  | 'isAiSimulList'
  | 'searchParams'
  | 'produceExtraParams'
>

/**
 * A record in full. The filters of the library go with the request, since the service names the
 * neighbours within them.
 */
export async function fetchDetail(id: string, library: Library, signal: AbortSignal) {
  const { activePlatform, isAiSimulList, listType, searchParams } = library
  const { searchKey, createTimeStart, createTimeEnd } = searchParams
  const type = isAiSimulList ? 'simul' : library.activeType
  const filter = { searchKey, createTimeStart, createTimeEnd, ...library.produceExtraParams() }
  const options = { signal, ...(isAiSimulList && { variant: 'ai-simul' }) }
  const isHistory = listType === 'history'
  const reply = isHistory
    ? await fetchRecordDetail<RecordDetail>(
        activePlatform,
        type,
        { ...filter, recordId: id },
        options,
      )
    : await fetchFavorDetail<RecordDetail>(
        activePlatform,
        type,
        { ...filter, favorId: id },
        options,
      )
  const data = dataOf(reply)
  if (!data) throw new RefusalError(RECORD_GONE)
  // There may be thousands of lines, and they never change.
  for (const lines of [data.transResult, data.content, data.meetingText]) if (lines) markRaw(lines)
  const progress = isHistory && data.scene === 'doc' ? await progressOf(data.recordId) : {}
  return withOwnScene({ ...data, ...progress })
}

/** A document's list entry may be older than its translation. */
async function progressOf(recordId: string) {
  const { code, data } = await docTransProgress({ recordIds: [recordId] })
  const entry = code === SUCCESS ? data?.[recordId] : undefined
  return entry ? { status: entry.status, progress: entry.progress } : {}
}
