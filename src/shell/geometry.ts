import type { Point, Rectangle } from 'electron'

/** The point that a file or a page names; nothing when it is none. */
export function toPoint(value: unknown): Point | null {
  const { x, y } = (value ?? {}) as Partial<Point>
  return Number.isFinite(x) && Number.isFinite(y) ? { x: x!, y: y! } : null
}

/** A lower limit beyond the upper one wins. */
export const clamp = (value: number, lowest: number, highest: number) =>
  Math.max(lowest, Math.min(value, highest))

export const contains = ({ x, y, width, height }: Rectangle, point: Point) =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height
