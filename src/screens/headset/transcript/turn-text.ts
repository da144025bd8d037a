import type { AiSimulDisplayMode, AiSimulTranscriptItem } from '@/shell/bridge/contract'

export interface Line {
  text: string
  lang: string
  /** The line that the reader looks for first. */
  isMain: boolean
}

const MISSING = '...'

/** The lines of a turn for the chosen languages; what is still missing is hinted at. */
export function linesOf(item: AiSimulTranscriptItem, display: AiSimulDisplayMode): Line[] {
  const source = { text: item.sourceText, lang: item.sourceLang }
  const translation = { text: item.translatedText, lang: item.targetLang }
  if (display === 'bilingual') {
    return [
      { ...source, text: source.text || MISSING, isMain: false },
      { ...translation, text: translation.text || MISSING, isMain: true },
    ]
  }
  const isOwnWords = (display === 'source') === (item.side === 'remote')
  const wanted = isOwnWords ? source : translation
  const other = isOwnWords ? translation : source
  const shown = wanted.text || !other.text ? wanted : other
  return [{ ...shown, text: shown.text || MISSING, isMain: true }]
}

/** A greeting has both languages or lacks one for good. */
export const linesOfGreeting = (item: AiSimulTranscriptItem) =>
  linesOf(item, 'bilingual').filter(({ isMain }) =>
    isMain ? item.translatedText : item.sourceText,
  )

export const hasWords = (items: readonly AiSimulTranscriptItem[]) =>
  items.some(({ sourceText, translatedText }) => sourceText.trim() || translatedText.trim())
