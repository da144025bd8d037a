/*
 * Keeps a list of displays and answers questions about them: which is nearest to a point, which
 * holds most of a rectangle, and how physical pixels convert to points. The list begins with one
 * stand-by display and is replaced whole, either by `describe()` or by `simulate()`. Once
 * `simulate()` has been called, `describe()` changes nothing any more. The two conversions rest on
 * the `nativeOrigin` and `scaleFactor` that each display carries.
 */
import type { Display, Point, Rectangle, Screen } from 'electron'
import { HostEvent } from './event'
import { emitterOf } from './not-offered'

/** A part of the real screen that passes for a display of its own; one pixel there is one point. */
export interface SimulatedDisplay {
  id: number
  bounds: Rectangle
  scaleFactor: number
}

/**
 * Without the last two arguments a point equals a pixel, and the display's physical origin is that
 * of its bounds.
 */
function display(
  id: number,
  bounds: Rectangle,
  workArea: Rectangle,
  scaleFactor = 1,
  nativeOrigin: Point = { x: bounds.x, y: bounds.y },
): Display {
  return {
    id,
    bounds,
    workArea,
    size: { width: bounds.width, height: bounds.height },
    workAreaSize: { width: workArea.width, height: workArea.height },
    scaleFactor,
    rotation: 0,
    internal: false,
    label: `Display ${id}`,
    accelerometerSupport: 'unavailable',
    touchSupport: 'unavailable',
    colorDepth: 24,
    colorSpace: '',
    depthPerComponent: 8,
    detected: true,
    displayFrequency: 60,
    maximumCursorSize: { width: 64, height: 64 },
    monochrome: false,
    nativeOrigin,
  }
}

const WITHOUT_DISPLAY = { x: 0, y: 0, width: 1600, height: 900 }

function overlap(a: Rectangle, b: Rectangle) {
  // Negative when the two lie apart. Each side is cut off at 0 before multiplying, or two negative
  // sides would give a positive area.
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return Math.max(0, width) * Math.max(0, height)
}

function distance({ x, y }: Point, { bounds }: Display) {
  // The last pixel inside is x + width - 1, hence the + 1: with x 0 and width 1600, point 1599 is
  // at distance 0 and point 1600 at distance 1.
  const dx = Math.max(bounds.x - x, 0, x - bounds.x - bounds.width + 1)
  const dy = Math.max(bounds.y - y, 0, y - bounds.y - bounds.height + 1)
  return Math.hypot(dx, dy)
}

/** The displays, as the desktop last described them. */
class HostScreen extends emitterOf('screen') {
  #displays = [display(1, WITHOUT_DISPLAY, WITHOUT_DISPLAY)]
  #cursor: Point = { x: 0, y: 0 }

  #isSimulated = false

  describe(areas: { bounds: Rectangle; workArea: Rectangle }[]) {
    if (this.#isSimulated) return
    this.#displays = areas.map(({ bounds, workArea }, index) =>
      display(index + 1, bounds, workArea),
    )
  }

  /** Lets a test plug displays in and out. They stand side by side, also in physical pixels. */
  simulate(displays: SimulatedDisplay[]) {
    this.#isSimulated = true
    const before = this.#displays
    let x = 0
    // With widths of 1600 at scale 1 and 1000 at scale 2, the physical origins are x 0 and x 1600,
    // and a third display would begin at 3600.
    this.#displays = displays.map(({ id, bounds, scaleFactor }) => {
      const origin = { x, y: bounds.y * scaleFactor }
      x += bounds.width * scaleFactor
      return display(id, bounds, bounds, scaleFactor, origin)
    })
    // Displays are compared by id, after the new list is in place: a listener that asks for the
    // displays no longer finds the one it is told about.
    for (const old of before) {
      const isThere = this.#displays.some(({ id }) => id === old.id)
      if (!isThere) this.emit('display-removed', new HostEvent(), old)
    }
  }

  isWholeDisplay(area: Rectangle) {
    // True as well for an area that reaches beyond the display, since only the display's own
    // surface is counted.
    return this.#displays.some(
      ({ bounds }) => overlap(area, bounds) === bounds.width * bounds.height,
    )
  }

  moveCursor(cursor: Point) {
    this.#cursor = cursor
  }

  getPrimaryDisplay() {
    // The first in the list counts as primary. The `!` checks nothing at run time, so the list
    // must not be empty.
    return this.#displays[0]!
  }

  getAllDisplays() {
    return [...this.#displays]
  }

  getCursorScreenPoint() {
    return { ...this.#cursor }
  }

  getDisplayNearestPoint(point: Point) {
    return this.#displays.toSorted((a, b) => distance(point, a) - distance(point, b))[0]!
  }

  screenToDipRect(_window: null, { x, y, width, height }: Rectangle): Rectangle {
    const middle = x + width / 2
    // Relies on origins that ascend, as `simulate()` lays them out. With a scale of 2 and both
    // origins at x 1600, a rectangle at x 2000 and 200 wide has its middle at 2100, and becomes x
    // 1800 and 100 wide.
    const nearest = this.#displays.findLast(({ nativeOrigin }) => middle >= nativeOrigin.x)
    const { bounds, nativeOrigin, scaleFactor } = nearest ?? this.getPrimaryDisplay()
    return {
      x: Math.round(bounds.x + (x - nativeOrigin.x) / scaleFactor),
      y: Math.round(bounds.y + (y - nativeOrigin.y) / scaleFactor),
      width: Math.round(width / scaleFactor),
      height: Math.round(height / scaleFactor),
    }
  }

  dipToScreenRect(_window: null, area: Rectangle): Rectangle {
    const { bounds, nativeOrigin, scaleFactor } = this.getDisplayMatching(area)
    return {
      x: Math.round(nativeOrigin.x + (area.x - bounds.x) * scaleFactor),
      y: Math.round(nativeOrigin.y + (area.y - bounds.y) * scaleFactor),
      width: Math.round(area.width * scaleFactor),
      height: Math.round(area.height * scaleFactor),
    }
  }

  getDisplayMatching(area: Rectangle) {
    const [best] = this.#displays.toSorted(
      (a, b) => overlap(area, b.bounds) - overlap(area, a.bounds),
    )
    // An area that touches no display is judged by its top left corner alone.
    return overlap(area, best!.bounds) ? best! : this.getDisplayNearestPoint(area)
  }
}

export const screen = new HostScreen() satisfies Pick<
  Screen,
  | 'getPrimaryDisplay'
  | 'getAllDisplays'
  | 'getCursorScreenPoint'
  | 'getDisplayNearestPoint'
  | 'getDisplayMatching'
  | 'screenToDipRect'
>
