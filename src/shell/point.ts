import type { Point } from 'electron'

/** The point that a file or a page names; nothing when it is none. */
export function toPoint(value: unknown): Point | null {
  const { x, y } = (value ?? {}) as Partial<Point>
  return Number.isFinite(x) && Number.isFinite(y) ? { x: x!, y: y! } : null
}
