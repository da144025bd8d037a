import type { TextRecordParams } from '../../foundation/api/records'
import { cutText } from '../../foundation/cut-text'
import { reporter } from '../../foundation/reporter'

const MAX_LENGTH = 1200

/** Tells the collector what the user did with a text translation. */
export const reportTranslationEvent = reporter('C001')

/** The fields that describe a translation in the events about it. */
export function describeTranslation({
  srcLang,
  recogLangs,
  targetLang,
  srcText,
  targetText,
}: Omit<TextRecordParams, 'srcLang'> & { srcLang: string | string[] }) {
  return {
    original_language: recogLangs?.[0] ?? [srcLang].flat()[0],
    target_language: targetLang,
    translate_content: cutText(targetText, MAX_LENGTH),
    src_content: cutText(srcText, MAX_LENGTH),
  }
}
