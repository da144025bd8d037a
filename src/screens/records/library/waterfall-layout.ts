/** Widths of the list from which on its content may grow, and how far. */
const caps = [
  { above: 1552, width: 1552 },
  { above: 1296, width: 1296 },
  { above: 1040, width: 1040 },
]
const SMALLEST = 784
const SIDE = 16

/** How many columns fit into a list of this width. */
export function columnCount(listWidth: number, columnWidth: number, gap: number) {
  const content = caps.find(({ above }) => listWidth > above)?.width ?? SMALLEST
  return Math.max(1, Math.floor((content - 2 * SIDE + gap) / (columnWidth + gap)))
}

/** Card after card into the next column, below the last one there: rows keep the reading order. */
export function placeCards(heights: readonly number[], columns: number, gap: number) {
  const bottoms = new Array<number>(columns).fill(0)
  const tops = heights.map((height, index) => {
    const column = index % columns
    const top = bottoms[column] ?? 0
    bottoms[column] = top + height + gap
    return top
  })
  return { tops, height: Math.max(...bottoms) }
}
