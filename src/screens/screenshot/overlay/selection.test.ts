/*
 * Checks the geometry of the region and the selector that applies it. Most cases start from one
 * region, 200 by 100 pixels at 100, 100, on a display of 1000 by 800. The tables cover which
 * handle a point hits and where a drag ends, including the stops at the display's edges and at the
 * smallest size. The last tests go through the selector's own order of calls: start, update, end.
 */
import { describe, expect, it } from 'vitest'
import type { Rectangle } from '@/shell/bridge/contract'
import { adjust, type Handle, handleAt } from './selection'
import { useSelector } from './selector'

type Area = [x: number, y: number, width: number, height: number]
const area = ([x, y, width, height]: Area): Rectangle => ({ x, y, width, height })

const display = { width: 1000, height: 800 }
/**
 * A display without a size stands for one that isn't known yet.
 */
const unknown = { width: 0, height: 0 }

// The region reaches from 100 to 300 across and from 100 to 200 down. A point 7 pixels from an
// edge is on it, one 8 pixels away isn't: 108, 108 moves the region, and 200, 92 lies outside.
it.each<[x: number, y: number, handle: Handle | undefined]>([
  [93, 107, 'nw'],
  [307, 93, 'ne'],
  [107, 193, 'sw'],
  [300, 200, 'se'],
  [200, 107, 'n'],
  [200, 207, 's'],
  [93, 150, 'w'],
  [293, 150, 'e'],
  [200, 150, 'move'],
  [108, 108, 'move'],
  [200, 92, undefined],
  [308, 150, undefined],
])('finds at %i, %i the handle %s', (x, y, handle) => {
  expect(handleAt(area([100, 100, 200, 100]), { x, y })).toBe(handle)
})

describe('dragging a handle', () => {
  // A move stops at 800, because 1000 less the width of 200 leaves no more room. Dragging the
  // upper edge down stops at 190, where 10 pixels of height remain above the lower edge at 200.
  it.each<[handle: Handle, dx: number, dy: number, after: Area]>([
    ['move', 50, -30, [150, 70, 200, 100]],
    ['move', 900, -900, [800, 0, 200, 100]],
    ['n', 5, -500, [100, 0, 200, 200]],
    ['n', 0, 500, [100, 190, 200, 10]],
    ['s', 0, 900, [100, 100, 200, 700]],
    ['s', 0, -500, [100, 100, 200, 10]],
    ['w', -20, 9, [80, 100, 220, 100]],
    ['w', 500, 0, [290, 100, 10, 100]],
    ['e', 900, 0, [100, 100, 900, 100]],
    ['nw', 10, 20, [110, 120, 190, 80]],
    ['ne', 10, 20, [100, 120, 210, 80]],
    ['sw', 10, 20, [110, 100, 190, 120]],
    ['se', 10, 20, [100, 100, 210, 120]],
  ])('%s by %i, %i', (handle, dx, dy, after) => {
    expect(adjust(area([100, 100, 200, 100]), handle, { x: dx, y: dy }, display)).toEqual(
      area(after),
    )
  })

  it('knows no edge on the right and below before the display is known', () => {
    const start = area([100, 100, 200, 100])
    const offset = { x: 5000, y: 5000 }
    expect(adjust(start, 'move', offset, unknown)).toEqual(area([5100, 5100, 200, 100]))
    expect(adjust(start, 'se', offset, unknown)).toEqual(area([100, 100, 5200, 5100]))
  })
})

it('drops a new region below ten pixels, and takes one drawn in any direction', () => {
  const { selection, startNewDrag, updateNewDrag, endNewDrag } = useSelector()
  startNewDrag({ x: 100, y: 100 })
  // Only 9 pixels wide, so the height of 300 doesn't save it.
  updateNewDrag({ x: 109, y: 400 })
  expect(endNewDrag()).toEqual({ ok: false, reason: 'too-small' })
  expect(selection.value).toBeUndefined()

  startNewDrag({ x: 100, y: 100 })
  // Drawn up and to the left, and exactly ten pixels on both sides, which is enough.
  updateNewDrag({ x: 90, y: 90 })
  expect(endNewDrag()).toEqual({ ok: true })
  expect(selection.value).toEqual(area([90, 90, 10, 10]))
})

it.each([
  [2, false],
  [3, true],
])('counts a region moved by %i pixels as changed: %s', (offset, changed) => {
  const selector = useSelector()
  selector.setFromWindow(area([100, 100, 200, 100]))
  selector.startAdjust('move', { x: 150, y: 150 })
  selector.updateAdjust({ x: 190, y: 150 }, display)
  // Offsets count from where the drag began, so the earlier excursion to 190 leaves no trace. The
  // 2 pixels upwards stay within the tolerance, and the sideways offset decides.
  selector.updateAdjust({ x: 150 + offset, y: 148 }, display)
  expect(selector.endAdjust()).toEqual({ changed })
  // The first call has dropped the adjustment, so there is nothing left to compare.
  expect(selector.endAdjust()).toEqual({ changed: false })
})
