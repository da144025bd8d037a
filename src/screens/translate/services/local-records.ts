import type { TextTranRecord } from '@/shell/bridge/contract'
import type { TextRecordParams } from '../../foundation/api/records'
import { store } from '../../foundation/storage'

const STORAGE_KEY = 'text-tran-record'
const MAX_COUNT = 15

/** A signed-out user's record; all windows share them. */
export interface LocalRecord extends TextRecordParams {
  recordId: string
}

/** Newest first. */
export function readLocalRecords(): LocalRecord[] {
  try {
    const records: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]')
    return Array.isArray(records) ? records.filter(isLocalRecord) : []
  } catch {
    return []
  }
}

function isLocalRecord(value: Partial<LocalRecord> | null): value is LocalRecord {
  return (
    typeof value?.recordId === 'string' &&
    Array.isArray(value.srcLang) &&
    [value.targetLang, value.srcText, value.targetText].every(text => typeof text === 'string')
  )
}

/** Keeps as many of the newest as there is room for. */
function write(records: LocalRecord[]) {
  const isStored = store(STORAGE_KEY, JSON.stringify(records))
  if (!isStored && records.length > 0) write(records.slice(0, -1))
}

export function addLocalRecord(params: TextRecordParams) {
  const recordId = crypto.randomUUID()
  write([{ recordId, ...params }, ...readLocalRecords()].slice(0, MAX_COUNT))
  return recordId
}

export function updateLocalRecord(recordId: string, params: TextRecordParams) {
  const records = readLocalRecords()
  const others = records.filter(record => record.recordId !== recordId)
  if (others.length < records.length) write([{ recordId, ...params }, ...others])
}

export function removeLocalRecords(recordIds: readonly string[]) {
  const others = readLocalRecords().filter(({ recordId }) => !recordIds.includes(recordId))
  if (others.length > 0) write(others)
  else localStorage.removeItem(STORAGE_KEY)
}

/** A record as the history lists it before the service knows it. */
export function toListedRecord({ recordId, srcLang, ...content }: LocalRecord): TextTranRecord {
  return {
    ...content,
    recordId,
    srcLang: srcLang[0] ?? '',
    scene: 'text',
    title: '',
    createTime: '',
    updateTime: '',
    favor: false,
    favorId: '',
  }
}
