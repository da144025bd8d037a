/*
 * Keeps the selected region and the two kinds of drag that change it. A new drag spans a rectangle
 * from its starting point; an adjustment applies the pointer's whole offset to the region as it
 * was at the start. Each has to be started first, and updates without a start are ignored. The
 * region and the adjusting flag are handed out read-only, so they change only through these
 * functions.
 */
import { readonly, ref, shallowRef } from 'vue'
import type { Point, Rectangle, Size } from '@/shell/bridge/contract'
import { adjust, type Handle, handleAt, MIN_SELECTION, spanBetween } from './selection'

/** The largest change of a coordinate that still counts as none. */
const ADJUST_TOLERANCE = 2

interface Adjustment {
  handle: Handle
  from: Point
  area: Rectangle
}

/** The selected region, while it is drawn, chosen and changed. */
export function useSelector() {
  // Shallow, because the rectangle is replaced as a whole and not changed in place. That also
  // keeps the area remembered by an adjustment as it was.
  const selection = shallowRef<Rectangle>()
  const isAdjusting = ref(false)
  let dragStart: Point | undefined
  let adjustment: Adjustment | undefined

  function startNewDrag(point: Point) {
    dragStart = point
    selection.value = { ...point, width: 0, height: 0 }
  }

  function updateNewDrag(point: Point) {
    if (dragStart) selection.value = spanBetween(dragStart, point)
  }

  // Both sides must reach the minimum, so 9 by 300 is dropped. A missing selection counts as 0 by
  // 0 and is refused too.
  function endNewDrag(): { ok: true } | { ok: false; reason: 'too-small' } {
    dragStart = undefined
    const { width = 0, height = 0 } = selection.value ?? {}
    if (width >= MIN_SELECTION && height >= MIN_SELECTION) return { ok: true }
    selection.value = undefined
    return { ok: false, reason: 'too-small' }
  }

  // Takes the four numbers into a new object; the minimum size isn't checked here.
  function setFromWindow({ x, y, width, height }: Rectangle) {
    selection.value = { x, y, width, height }
  }

  function startAdjust(handle: Handle, from: Point) {
    if (!selection.value) return
    adjustment = { handle, from, area: selection.value }
    isAdjusting.value = true
  }

  function updateAdjust({ x, y }: Point, display: Size) {
    if (!adjustment) return
    const { handle, from, area } = adjustment
    // Always worked out from the starting area: after a drag past the display's edge, the region
    // follows again only when the pointer comes back to where it was stopped.
    selection.value = adjust(area, handle, { x: x - from.x, y: y - from.y }, display)
  }

  /** Whether the selection isn't where its adjustment began. */
  function isAdjusted() {
    const before = adjustment?.area
    const after = selection.value
    if (!before || !after) return false
    const sides = ['x', 'y', 'width', 'height'] as const
    return sides.some(side => Math.abs(after[side] - before[side]) > ADJUST_TOLERANCE)
  }

  function endAdjust() {
    // Must come before the adjustment is cleared, since the comparison needs its starting area.
    const changed = isAdjusted()
    adjustment = undefined
    // The translation waits for this flag to fall before it shows its result, so ending and
    // resetting both have to lower it.
    isAdjusting.value = false
    return { changed }
  }

  const detectHandle = (point: Point) => selection.value && handleAt(selection.value, point)

  function reset() {
    selection.value = undefined
    dragStart = undefined
    adjustment = undefined
    isAdjusting.value = false
  }

  return {
    selection: readonly(selection),
    isAdjusting: readonly(isAdjusting),
    startNewDrag,
    updateNewDrag,
    endNewDrag,
    setFromWindow,
    startAdjust,
    updateAdjust,
    isAdjusted,
    endAdjust,
    detectHandle,
    reset,
  }
}

export type Selector = ReturnType<typeof useSelector>
