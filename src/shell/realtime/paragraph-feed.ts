/**
 * Tells the pages only what has changed: after hours of speech, a copy of everything for each new
 * word would hold them up.
 */
import type {
  Paragraph,
  ParagraphSnapshot,
  ParagraphsChange,
  ParagraphsUpdate,
} from '../bridge/contract'

const nothing = (): ParagraphSnapshot => ({ source: [], target: [] })

export class ParagraphFeed {
  #told = nothing()

  /** Everything that was told, for a page that begins now. */
  get present(): ParagraphSnapshot {
    return this.#told
  }

  /** What to tell, so that the pages show this. */
  changeTo(next: ParagraphSnapshot): ParagraphsUpdate {
    const told = this.#told
    this.#told = next
    return {
      source: changeOf(told.source, next.source),
      target: changeOf(told.target, next.target),
    }
  }

  reset() {
    this.#told = nothing()
  }
}

function changeOf(told: Paragraph[], next: Paragraph[]): ParagraphsChange {
  let from = 0
  while (from < next.length && isSame(told[from], next[from]!)) from++
  return { from, paragraphs: next.slice(from) }
}

/** Judged by what is to be read: the paragraph that is being spoken gets another id with every word. */
const isSame = (a: Paragraph | undefined, b: Paragraph) =>
  a?.finalText === b.finalText && a.pendingText === b.pendingText && a.lang === b.lang
