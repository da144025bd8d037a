/** Rows of texts, found by their first column without reading the others in. */
export class SortedTable {
  /**
   * The text has to end in a line break, as of makes it: find closes each row at the next one.
   */
  private constructor(private readonly text: string) {}

  static of(rows: Iterable<readonly string[]>) {
    // The order must be that of the < in find, or its search goes astray.
    const lines = [...rows].map(row => row.join('\t')).sort(byKey)
    return new SortedTable(`${lines.join('\n')}\n`)
  }

  static parse(text: string) {
    return new SortedTable(text)
  }

  toString() {
    return this.text
  }

  /** The row's columns after the key. */
  find(key: string): string[] | undefined {
    const { text } = this
    let low = 0
    let high = text.length
    while (low < high) {
      // Moves the middle back to the start of its row. With "a\t1\nb\t2\n" the middle is 4, the
      // break before it is at 3, and the row starts at 4.
      const start = text.lastIndexOf('\n', ((low + high) >> 1) - 1) + 1
      const end = text.indexOf('\n', start)
      const keyEnd = text.indexOf('\t', start)
      const found = text.slice(start, keyEnd)
      if (found === key) return text.slice(keyEnd + 1, end).split('\t')
      if (found < key) low = end + 1
      else high = start
    }
    return undefined
  }
}

const keyOf = (line: string) => line.slice(0, line.indexOf('\t'))

function byKey(one: string, other: string) {
  const [a, b] = [keyOf(one), keyOf(other)]
  return a < b ? -1 : a > b ? 1 : 0
}
