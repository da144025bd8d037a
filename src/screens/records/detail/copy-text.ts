/*
 * Builds the text to copy from a record, choosing by scene which fields hold it. Each pair becomes
 * its source, a line break and its translation, with an empty line for a missing side.
 */
import { captionsOf, type RecordDetail } from './detail-model'

type Texts = Pick<RecordDetail, 'srcText' | 'targetText'>

const both = ({ srcText, targetText }: Texts) => `${srcText ?? ''}\n${targetText ?? ''}`
const lines = (texts: readonly Texts[]) => texts.map(both).join('\n')

/** Everything that a record says; a meeting's view knows by itself what it shows. */
export function copyTextOf(record: RecordDetail) {
  const { scene, ocrText, content = [] } = record
  if (scene === 'ocr' || scene === 'fyj_ocr') {
    if (!ocrText) return both(record)
    // Sentences are joined without a separator, all sources before all translations.
    const joined = (side: 'srcText' | 'targetText') => ocrText.map(one => one[side] ?? '').join('')
    return both({ srcText: joined('srcText'), targetText: joined('targetText') })
  }
  if (scene === 'simul' || scene === 'ai-simul') return lines(captionsOf(record))
  if (scene === 'text' || scene === 'audio' || scene === 'fyj_voice') return both(record)
  return lines(content)
}
