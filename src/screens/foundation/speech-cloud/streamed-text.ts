/**
 * The text of a streamed result. Frames repeat the segment that they belong to as far as it is known;
 * one that completes its segment makes room for the next.
 */
export class StreamedText {
  private segments: string[] = []

  add(text: string, completesSegment: boolean) {
    if (this.segments.length === 0) {
      this.segments.push(text)
      return
    }
    this.segments[this.segments.length - 1] = text
    if (completesSegment) this.segments.push('')
  }

  toString() {
    return this.segments.join('')
  }
}
