import { SUCCESS } from '@/common/platform-frame'
import { batchSyncWebTextTranRecord } from '../../foundation/api/records'
import { showNetworkError, showRequestFailure } from '../../foundation/platform'
import { toast } from '../../foundation/toast'
import { readLocalRecords, removeLocalRecords } from './local-records'

const NAME = 'text-tran-record-upload'

/** The service's ids by the ids that the records had here. */
export type CloudIds = ReadonlyMap<string, string>

const announcements = new BroadcastChannel(NAME)

/** Reports the uploads of the other windows. */
export function onUploadElsewhere(listener: (cloudIds: CloudIds) => void) {
  const receive = ({ data }: MessageEvent) => {
    if (data instanceof Map) listener(data)
  }
  announcements.addEventListener('message', receive)
  return () => announcements.removeEventListener('message', receive)
}

/**
 * Uploads the signed-out user's records. Windows take turns, so that the second one finds nothing
 * left to do. Without an answer the records stay for the next time.
 */
export function uploadLocalRecords(): Promise<CloudIds | undefined> {
  return navigator.locks.request(NAME, async () => {
    const records = readLocalRecords()
    if (records.length === 0) return undefined
    try {
      const { code, desc, data } = await batchSyncWebTextTranRecord(records)
      if (code !== SUCCESS) {
        if (desc) toast.error(desc)
        else showNetworkError()
        return undefined
      }
      // Another window may have added one meanwhile.
      removeLocalRecords(records.map(({ recordId }) => recordId))
      const ids = data?.recordIds ?? []
      const cloudIds = new Map(
        records.flatMap(({ recordId }, i) => (ids[i] ? [[recordId, ids[i]] as const] : [])),
      )
      announcements.postMessage(cloudIds)
      return cloudIds
    } catch (error) {
      showRequestFailure(error)
      return undefined
    }
  })
}
