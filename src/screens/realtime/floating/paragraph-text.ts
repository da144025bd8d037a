import type { Paragraph } from '@/shell/bridge/contract'

/** Scripts that are written without spaces, and their punctuation. */
const UNSPACED = String.raw`\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Tibetan}\u3000-\u303f\uff00-\uffef`
const endsSpaced = new RegExp(`[^${UNSPACED}]$`, 'u')
const beginsSpaced = new RegExp(`^(?![${UNSPACED}])[\\p{L}\\p{N}]`, 'u')

/** What is settled, followed by what may still change; both come without the space between them. */
export function paragraphText({ finalText, pendingText }: Paragraph) {
  const isSpaced = endsSpaced.test(finalText) && beginsSpaced.test(pendingText)
  return finalText + (isSpaced ? ' ' : '') + pendingText
}
