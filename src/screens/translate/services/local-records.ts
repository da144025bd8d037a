import type { TextTranRecord } from '@/shell/bridge/contract'
import type { TextRecordParams } from '../../foundation/api/records'
import { store } from '../../foundation/storage'
import { useUserStore } from '../../foundation/user-store'

const STORAGE_KEY = 'text-tran-record'
const MAX_COUNT = 15

/** A signed-out user's record; all windows share them. */
export interface LocalRecord extends TextRecordParams {
  recordId: string
}

interface StoredRecord extends LocalRecord {
  /** Who made the record after an expired login, or signed in with it: nobody else sees it any more. */
  owner?: string
}

/** Newest first. */
export function readLocalRecords(): LocalRecord[] {
  return readAll()
    .filter(isVisible)
    .map(({ owner, ...record }) => record)
}

const isVisible = ({ owner }: StoredRecord) => !owner || owner === useUserStore().owner

/**
 * Gives the records to the user who is signing in with them, before they are sent. Answers those that
 * had an owner already: an earlier upload may have brought them to the service.
 */
export function claimLocalRecords() {
  const records = readAll()
  write(records.map(record => (isVisible(record) ? withOwner(record) : record)))
  return records.filter(record => record.owner && isVisible(record))
}

function readAll(): StoredRecord[] {
  try {
    const records: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]')
    return Array.isArray(records) ? records.filter(isLocalRecord) : []
  } catch {
    return []
  }
}

function isLocalRecord(value: Partial<StoredRecord> | null): value is StoredRecord {
  return (
    typeof value?.recordId === 'string' &&
    Array.isArray(value.srcLang) &&
    [value.targetLang, value.srcText, value.targetText].every(text => typeof text === 'string')
  )
}

/** Keeps as many of the newest as there is room for. */
function write(records: StoredRecord[]) {
  const isStored = store(STORAGE_KEY, JSON.stringify(records))
  if (!isStored && records.length > 0) write(records.slice(0, -1))
}

export function addLocalRecord(params: TextRecordParams) {
  const recordId = crypto.randomUUID()
  const records = readAll()
  const surplus = records.filter(isVisible).slice(MAX_COUNT - 1)
  const kept = records.filter(record => !surplus.includes(record))
  write([withOwner({ recordId, ...params }), ...kept])
  return recordId
}

function withOwner(record: LocalRecord): StoredRecord {
  const { owner } = useUserStore()
  return owner ? { ...record, owner } : record
}

export function updateLocalRecord(recordId: string, params: TextRecordParams) {
  const records = readAll()
  const others = records.filter(record => record.recordId !== recordId)
  if (others.length < records.length) write([withOwner({ recordId, ...params }), ...others])
}

export function removeLocalRecords(recordIds: readonly string[]) {
  const others = readAll().filter(({ recordId }) => !recordIds.includes(recordId))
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
