import type { TextTranRecord } from '@/shell/bridge/contract'

const text = (value: unknown) => (typeof value === 'string' ? value : '')

/** The records among what the service listed, with the fields that it left out. */
export function readCloudRecords(data: unknown): TextTranRecord[] {
  if (!Array.isArray(data)) return []
  return data
    .filter(entry => typeof entry?.recordId === 'string')
    .map(entry => ({
      ...entry,
      srcLang: text(entry.srcLang),
      recogLangs: Array.isArray(entry.recogLangs) ? entry.recogLangs : null,
      targetLang: text(entry.targetLang),
      srcText: text(entry.srcText),
      targetText: text(entry.targetText),
      favor: entry.favor === true,
      favorId: text(entry.favorId),
    }))
}
