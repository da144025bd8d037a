import { PNG } from 'pngjs'

export type Area = [x: number, y: number, width: number, height: number]

/** Shadows are fainter than this, and would be hard black edges where a window can't be translucent. */
const VISIBLE_ALPHA = 64

/** More areas than this cost the X server more than a precise outline is worth. */
const MOST_AREAS = 4000

/** The parts of a picture that are there to be seen; nothing when that is all of it. */
export function visibleAreas(picture: Buffer): Area[] | undefined {
  const { width, height, data } = PNG.sync.read(picture)
  const areas: Area[] = []
  let above: Area[] = []
  for (let y = 0; y < height; y++) {
    const row = visibleSpans(data, y, width)
    const isSame =
      row.length === above.length &&
      row.every(([x, length], index) => above[index]![0] === x && above[index]![2] === length)
    if (isSame) {
      for (const area of above) area[3]++
    } else {
      above = row.map(([x, length]): Area => [x, y, length, 1])
      areas.push(...above)
    }
  }
  const [first] = areas
  const isWhole = areas.length === 1 && first![2] === width && first![3] === height
  return isWhole || areas.length > MOST_AREAS ? undefined : areas
}

function visibleSpans(data: Uint8Array, y: number, width: number) {
  const spans: [x: number, length: number][] = []
  let start = -1
  for (let x = 0; x <= width; x++) {
    const visible = x < width && data[(y * width + x) * 4 + 3]! >= VISIBLE_ALPHA
    if (visible && start < 0) start = x
    if (!visible && start >= 0) {
      spans.push([start, x - start])
      start = -1
    }
  }
  return spans
}
