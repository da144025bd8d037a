import type { Size } from '@/shell/bridge/contract'

const MAX_SCALE = 10
/** The shorter side of the picture never falls below this, in pixels. */
const MIN_SHORT_EDGE = 60
const ZOOM_STEP = 0.1
/** What the wheel gathers before the picture takes a step, so that a touch of it changes nothing. */
const WHEEL_THRESHOLD = 40

function smallestZoom({ width, height }: Size) {
  const shortEdge = Math.min(width, height)
  return shortEdge > 0 ? MIN_SHORT_EDGE / shortEdge : ZOOM_STEP
}

/** Steps of a tenth don't add up exactly, and at the limits the zoom must be the same again. */
const tidy = (zoom: number) => Math.round(zoom * 1e6) / 1e6

export function nextZoom(zoom: number, direction: 1 | -1, original: Size) {
  const wanted = tidy(zoom + direction * ZOOM_STEP)
  return Math.min(MAX_SCALE, Math.max(tidy(smallestZoom(original)), wanted))
}

/** Turns the wheel's movements into steps: 1 is nearer, -1 farther, 0 not enough yet. */
export function createWheel() {
  let sum = 0
  return (delta: number) => {
    sum += delta
    if (Math.abs(sum) < WHEEL_THRESHOLD) return 0
    const direction = sum > 0 ? -1 : 1
    sum = 0
    return direction
  }
}
