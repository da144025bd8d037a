import { fetchFavorDetail, fetchRecordDetail } from '../../foundation/api/records'
import { dataOf, type RequestOptions } from '../../foundation/request'
import { useDataCenterStore } from './data-center-store'
import type { TranslationRecord } from './record-model'

interface DetailOptions extends Pick<RequestOptions, 'signal'> {
  variant?: string
  /** The search within which the service names the neighbours. */
  filter?: object
}

/** An entry of the shown list in full: a bookmark outlives its record in the history. */
export async function fetchEntryDetail<Detail>(
  platform: string,
  type: string,
  { recordId, favorId }: Pick<TranslationRecord, 'recordId' | 'favorId'>,
  { filter, ...options }: DetailOptions = {},
) {
  const isBookmark = useDataCenterStore().listType === 'collect'
  const reply = isBookmark
    ? await fetchFavorDetail<Detail>(platform, type, { ...filter, favorId: favorId ?? '' }, options)
    : await fetchRecordDetail<Detail>(platform, type, { ...filter, recordId }, options)
  return dataOf(reply)
}
