/** Size and place of the floating window, within whatever displays there are. */
import type { Rectangle } from '../bridge/contract'

export const MIN_BOUNDS = { width: 360, height: 180 }
const DEFAULT_BOUNDS = { width: 744, height: 190 }
const FLOATING_WINDOW_MARGIN = 32
const DISTANCE_FROM_BOTTOM = 48

type Side = 'x' | 'y' | 'width' | 'height'

/** What is remembered of the window; without a position it has not been open yet. */
export type StoredBounds = Pick<Rectangle, 'width' | 'height'> & Partial<Rectangle>

export function readBounds(stored: Partial<Record<Side, unknown>>): StoredBounds {
  const numberOf = (side: Side) => {
    const value = stored[side]
    return typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : undefined
  }
  return {
    x: numberOf('x'),
    y: numberOf('y'),
    width: Math.max(numberOf('width') ?? DEFAULT_BOUNDS.width, MIN_BOUNDS.width),
    height: Math.max(numberOf('height') ?? DEFAULT_BOUNDS.height, MIN_BOUNDS.height),
  }
}

/** The whole window lies in the work area wherever it has room for the smallest size. */
export function fitBounds(bounds: StoredBounds, area: Rectangle): Rectangle {
  const width = limitSize(bounds.width, MIN_BOUNDS.width, area.width)
  const height = limitSize(bounds.height, MIN_BOUNDS.height, area.height)
  const right = area.x + area.width - width
  const bottom = area.y + area.height - height
  const x = bounds.x ?? Math.round(area.x + (area.width - width) / 2)
  const y = bounds.y ?? bottom - DISTANCE_FROM_BOTTOM
  return {
    x: Math.min(Math.max(x, area.x), right),
    y: Math.min(Math.max(y, area.y), bottom),
    width,
    height,
  }
}

const limitSize = (wanted: number, least: number, room: number) =>
  Math.min(Math.max(wanted, least), Math.max(least, room - FLOATING_WINDOW_MARGIN))
