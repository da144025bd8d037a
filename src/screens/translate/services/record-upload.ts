import { SUCCESS } from '@/common/speech-cloud-frame'
import type { TextTranRecord } from '@/shell/bridge/contract'
import { batchSyncWebTextTranRecord, fetchRecordList } from '../../foundation/api/records'
import { holdLogin } from '../../foundation/belongings'
import { showFailure, showRequestFailure } from '../../foundation/failure'
import { dataOf } from '../../foundation/request'
import { readCloudRecords } from './cloud-records'
import {
  claimLocalRecords,
  type LocalRecord,
  readLocalRecords,
  removeLocalRecords,
} from './local-records'

const NAME = 'text-tran-record-upload'
/** More than any list shows: the user may have gone on translating since. */
const SEARCHED = 60
/** What this window has changed reaches the others a moment later. */
const SPREADING = 100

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
  return new Promise(resolve => {
    void navigator.locks.request(NAME, async () => {
      resolve(await upload())
      await new Promise(spread => setTimeout(spread, SPREADING))
    })
  })
}

async function upload() {
  const records = readLocalRecords()
  if (records.length === 0) return undefined
  const isSameLogin = holdLogin()
  try {
    const cloudIds = await findUploaded(claimLocalRecords())
    if (!isSameLogin()) return undefined
    const missing = records.filter(({ recordId }) => !cloudIds.has(recordId))
    if (missing.length > 0) {
      const { code, desc, data } = await batchSyncWebTextTranRecord(missing)
      if (code !== SUCCESS) {
        showFailure(desc)
        return undefined
      }
      for (const [place, id] of (data?.recordIds ?? []).entries()) {
        if (id && missing[place]) cloudIds.set(missing[place].recordId, id)
      }
    }
    // Another window may have added one meanwhile.
    removeLocalRecords(records.map(({ recordId }) => recordId))
    announcements.postMessage(cloudIds)
    return cloudIds
  } catch (error) {
    showRequestFailure(error)
    return undefined
  }
}

/** The records that an upload without an answer has brought to the service after all. */
async function findUploaded(records: LocalRecord[]) {
  const found = new Map<string, string>()
  if (records.length === 0) return found
  const search = { pageSize: SEARCHED, platform: ['Web'] }
  const left = readCloudRecords(dataOf(await fetchRecordList('Web', 'text', search)))
  for (const record of records) {
    const place = left.findIndex(other => hasSameContent(record, other))
    const [twin] = place < 0 ? [] : left.splice(place, 1)
    if (twin) found.set(record.recordId, twin.recordId)
  }
  return found
}

const hasSameContent = (record: LocalRecord, other: TextTranRecord) =>
  record.srcLang[0] === other.srcLang &&
  record.targetLang === other.targetLang &&
  record.srcText === other.srcText &&
  record.targetText === other.targetText
