/**
 * Tells the pages only what has changed: after hours of speech, a copy of everything for each new
 * word would hold them up.
 */
import type { Paragraph, ParagraphSnapshot, ParagraphsUpdate } from '../bridge/contract'

const nothing = (): ParagraphSnapshot => ({ source: [], target: [] })

const isSame = (a?: Paragraph, b?: Paragraph) =>
  a?.id === b?.id && a?.finalText === b?.finalText && a?.pendingText === b?.pendingText

export class ParagraphFeed {
  #told = nothing()

  /** Everything that was told, for a page that begins now. */
  get present(): ParagraphSnapshot {
    return this.#told
  }

  /** What to tell, so that the pages show this. */
  changeTo(next: ParagraphSnapshot): ParagraphsUpdate {
    const { source, target } = this.#told
    const length = Math.max(next.source.length, next.target.length)
    let from = 0
    while (
      from < length &&
      isSame(source[from], next.source[from]) &&
      isSame(target[from], next.target[from])
    ) {
      from++
    }
    this.#told = next
    return { from, source: next.source.slice(from), target: next.target.slice(from) }
  }

  reset() {
    this.#told = nothing()
  }
}
