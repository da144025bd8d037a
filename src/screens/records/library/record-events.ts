import { reporter } from '../../foundation/reporter'
import type { RecordPlatform, TranslationRecord } from './record-model'

/** Where an action was taken, as the events name it. */
export type RecordPlace = 'list' | 'detail'

type Languages = Pick<TranslationRecord, 'srcLang' | 'targetLang'>

/** Tells the collector what the user did in the library. */
export const reportLibraryEvent = reporter('D001')

/** The same with the languages of the record that it is about. */
export const reportRecordEvent = (
  id: string,
  { srcLang, targetLang }: Languages,
  fields: Record<string, unknown> = {},
) => reportLibraryEvent(id, { original_language: srcLang, result_language: targetLang, ...fields })

/** What the events call the kinds of records; those of other kinds are not reported. */
const kinds: Record<RecordPlatform, Partial<Record<string, string>>> = {
  web: { text: 'text', doc: 'document', simul: 'Aivantra', 'ai-simul': 'AVantra' },
  app: { text: 'text', audio: 'speech', simul: 'si', ocr: 'photo' },
  device: {},
}

export function reportBookmark(
  action: 'bookmark' | 'withdrawbookmark',
  platform: RecordPlatform,
  place: RecordPlace,
  record: TranslationRecord,
) {
  const kind = kinds[platform][record.scene]
  if (kind) reportRecordEvent(`click_${kind}_${action}_${platform}${place}`, record)
}
