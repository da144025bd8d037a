/**
 * QR codes of web addresses. Up to version 5 at the lowest level of error correction everything lies
 * in one block, which is room enough: 106 bytes.
 */
const versions = [
  { data: 19, correction: 7 },
  { data: 34, correction: 10 },
  { data: 55, correction: 15 },
  { data: 80, correction: 20 },
  { data: 108, correction: 26 },
]

/** Lowest error correction and the mask of a chess board, as the code itself tells its readers. */
const FORMAT = 0b111011111000100

type Grid = (boolean | undefined)[][]

/** The rows of the code, from the top; true is dark. */
export function qrCode(text: string) {
  const bytes = new TextEncoder().encode(text)
  const index = versions.findIndex(({ data }) => bytes.length + 2 <= data)
  const version = versions[index]
  if (!version) throw new Error(`Too long for a QR code: ${text}`)
  const data = padded(bytes, version.data)
  const grid = patterns(21 + 4 * index)
  fill(grid, [...data, ...remainder(data, version.correction)])
  return grid as boolean[][]
}

/** Mode (bytes), length, content and end, then two fillers in turn. */
function padded(bytes: Uint8Array, size: number) {
  const bits = [0x40 | (bytes.length >> 4)]
  let last = bytes.length & 15
  for (const byte of bytes) {
    bits.push((last << 4) | (byte >> 4))
    last = byte & 15
  }
  bits.push(last << 4)
  for (let filler = 0xec; bits.length < size; filler ^= 0xec ^ 0x11) bits.push(filler)
  return bits
}

/** Product in the field of 256 elements that the code calculates in. */
function times(a: number, b: number) {
  let product = 0
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ ((product >> 7) * 0x11d)
    product ^= ((b >> bit) & 1) * a
  }
  return product
}

/** The error correction: what is left of the data when the generator divides it. */
function remainder(data: number[], degree: number) {
  let generator = [1]
  for (let power = 0, root = 1; power < degree; power++, root = times(root, 2)) {
    generator = [...generator, 0].map((factor, i) => factor ^ times(generator[i - 1] ?? 0, root))
  }
  const rest: number[] = Array(degree).fill(0)
  for (const byte of data) {
    const factor = byte ^ (rest.shift() ?? 0)
    rest.push(0)
    for (let i = 0; i < degree; i++) rest[i]! ^= times(generator[i + 1]!, factor)
  }
  return rest
}

/** What readers orient themselves by; the cells of the data stay open. */
function patterns(size: number) {
  const grid: Grid = Array.from({ length: size }, () => Array(size).fill(undefined))
  const set = (row: number, column: number, dark: boolean) => {
    if (row in grid && column >= 0 && column < size) grid[row]![column] = dark
  }
  const square = (
    row: number,
    column: number,
    radius: number,
    isDark: (ring: number) => boolean,
  ) => {
    for (let y = -radius; y <= radius; y++)
      for (let x = -radius; x <= radius; x++)
        set(row + y, column + x, isDark(Math.max(Math.abs(x), Math.abs(y))))
  }
  for (let i = 0; i < size; i++) {
    set(6, i, i % 2 === 0)
    set(i, 6, i % 2 === 0)
  }
  const isFinderDark = (ring: number) => ring !== 2 && ring !== 4
  square(3, 3, 4, isFinderDark)
  square(3, size - 4, 4, isFinderDark)
  square(size - 4, 3, 4, isFinderDark)
  if (size > 21) square(size - 7, size - 7, 2, ring => ring !== 1)

  // The format stands twice: around the first finder, and along the two others.
  for (let bit = 0; bit < 15; bit++) {
    const dark = ((FORMAT >> bit) & 1) === 1
    if (bit < 8) {
      set(bit < 6 ? bit : bit + 1, 8, dark)
      set(8, size - 1 - bit, dark)
    } else {
      set(8, bit === 8 ? 7 : 14 - bit, dark)
      set(size - 15 + bit, 8, dark)
    }
  }
  set(size - 8, 8, true)
  return grid
}

/** Runs up and down through pairs of columns, from the right. */
function fill(grid: Grid, bytes: number[]) {
  const size = grid.length
  let bit = 0
  let upwards = true
  for (let right = size - 1; right > 0; right -= 2, upwards = !upwards) {
    if (right === 6) right = 5
    for (let step = 0; step < size; step++) {
      const row = upwards ? size - 1 - step : step
      for (const column of [right, right - 1]) {
        if (grid[row]![column] !== undefined) continue
        const value = ((bytes[bit >> 3] ?? 0) >> (7 - (bit & 7))) & 1
        const mask = (row + column + 1) % 2
        grid[row]![column] = value !== mask
        bit++
      }
    }
  }
}
