import { useI18nMessageGlobal } from '../../foundation/locales'
import { simulTitleOf } from './record-labels'
import type { ListType, TranslationRecord } from './record-model'

interface Line {
  text: string
  lang: string
}

/** What a card shows of a record that is neither a document nor a photo. */
export function excerptOf(record: TranslationRecord): { title?: string; lines: Line[] } {
  const { scene, srcLang, targetLang, title, desc, simulDesc, srcText, targetText } = record
  const lines = (...texts: Line[]) => texts.filter(({ text }) => text)
  const inSource = (text = '') => ({ text, lang: srcLang })
  const inTarget = (text = '') => ({ text, lang: targetLang })

  switch (scene) {
    case 'text':
    case 'audio':
    case 'fyj_voice':
      return { lines: lines(inSource(srcText), inTarget(targetText)) }
    case 'ocr':
    case 'fyj_ocr': {
      const isSentence = record.type === 'PART'
      return { lines: isSentence ? lines(inSource(srcText), inTarget(targetText)) : [] }
    }
    case 'simul':
      return { title: simulTitleOf(record), lines: lines(inTarget(simulDesc)) }
    case 'ai-simul': {
      const { globalLocaleMsg } = useI18nMessageGlobal()
      const name = globalLocaleMsg('dataCenter.aiSimulTranslate')
      const nothing = globalLocaleMsg('dataCenter.textNotReco')
      const description = simulDesc || targetText || srcText || desc || nothing
      return { title: title || desc || name, lines: lines(inTarget(description)) }
    }
    case 'fyj_meeting':
      return { title, lines: lines(inSource(desc || srcText)) }
    case 'fyj_session':
    case 'fyj_tape':
    case 'fyj_lecture':
    case 'fyj_assist':
    case 'fyj_si_telecom':
      return { title, lines: lines(inTarget(desc || targetText)) }
    default:
      return { lines: [] }
  }
}

/** The star that a card offers, if any: outlined to bookmark the record, filled to take that back. */
export function starOf(
  { scene, ocrType, transStatus, favorId }: TranslationRecord,
  listType: ListType,
) {
  const isDrawnOver = scene === 'ocr' && ocrType === 'DAUB'
  if (favorId) return isDrawnOver && listType === 'history' ? undefined : 'filled'
  const isUnfinished = scene === 'doc' && transStatus !== 'success'
  return isDrawnOver || isUnfinished ? undefined : 'outlined'
}

export const hasTermExplanation = (record: TranslationRecord) =>
  record.scene === 'text' && Boolean(record.termExplanation || record.termExplanationResult)

export function hasAiSummary(record: TranslationRecord) {
  if (record.scene !== 'ai-simul') return false
  const { aiSummary, aiSummaryResult, aiSummaryContent, aiSummaryId, summaryId } = record
  const summary = aiSummary || aiSummaryResult || aiSummaryContent || aiSummaryId || summaryId
  if (typeof summary === 'string') return summary.trim() !== ''
  if (summary && typeof summary === 'object') return true
  return [true, 'success', 'SUCCESS', 1].some(done => done === record.aiSummaryStatus)
}
