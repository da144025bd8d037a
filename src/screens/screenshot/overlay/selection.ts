/** The geometry of the selected region, in pixels from the display's upper left corner. */
import type { Point, Rectangle, Size } from '@/shell/bridge/contract'

export const MIN_SELECTION = 10
/** How near to an edge counts as on it, from within as well as from outside. */
const HANDLE_ZONE = 8

export type Handle = 'nw' | 'ne' | 'sw' | 'se' | 'n' | 's' | 'w' | 'e' | 'move'

export const handleCursors: Record<Handle, string> = {
  nw: 'nwse-resize',
  se: 'nwse-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  n: 'ns-resize',
  s: 'ns-resize',
  w: 'ew-resize',
  e: 'ew-resize',
  move: 'move',
}

export const clamp = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, most))

export const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)

export const contains = ({ x, y, width, height }: Rectangle, point: Point) =>
  point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height

export const spanBetween = (a: Point, b: Point): Rectangle => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
})

export function handleAt(area: Rectangle, { x, y }: Point): Handle | undefined {
  const right = area.x + area.width
  const bottom = area.y + area.height
  const isNear = (value: number, edge: number) => Math.abs(value - edge) < HANDLE_ZONE
  const column = isNear(x, area.x) ? 'w' : isNear(x, right) ? 'e' : ''
  const row = isNear(y, area.y) ? 'n' : isNear(y, bottom) ? 's' : ''

  if (row && column) return `${row}${column}`
  if (row && x >= area.x && x <= right) return row
  if (column && y >= area.y && y <= bottom) return column
  return contains(area, { x, y }) ? 'move' : undefined
}

type Span = [start: number, length: number]

/** The upper or left edge moves, the opposite one stays. */
function moveStart([start, length]: Span, offset: number): Span {
  const moved = clamp(start + offset, 0, start + length - MIN_SELECTION)
  return [moved, length - (moved - start)]
}

/** The lower or right edge moves, the opposite one stays. */
const moveEnd = ([start, length]: Span, offset: number, room: number): Span => [
  start,
  clamp(length + offset, MIN_SELECTION, room - start),
]

/** The area after its handle was dragged that far. A display without a size, not known yet, limits nothing. */
export function adjust(area: Rectangle, handle: Handle, offset: Point, display: Size): Rectangle {
  const roomX = display.width > 0 ? display.width : Number.POSITIVE_INFINITY
  const roomY = display.height > 0 ? display.height : Number.POSITIVE_INFINITY
  if (handle === 'move') {
    return {
      ...area,
      x: clamp(area.x + offset.x, 0, Math.max(0, roomX - area.width)),
      y: clamp(area.y + offset.y, 0, Math.max(0, roomY - area.height)),
    }
  }

  let column: Span = [area.x, area.width]
  let row: Span = [area.y, area.height]
  if (handle.includes('w')) column = moveStart(column, offset.x)
  if (handle.includes('e')) column = moveEnd(column, offset.x, roomX)
  if (handle.includes('n')) row = moveStart(row, offset.y)
  if (handle.includes('s')) row = moveEnd(row, offset.y, roomY)
  return { x: column[0], y: row[0], width: column[1], height: row[1] }
}
