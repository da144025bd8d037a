import type { Display, Point, Rectangle, Screen } from 'electron'
import { emitterOf } from './not-offered'

function display(id: number, bounds: Rectangle, workArea: Rectangle): Display {
  return {
    id,
    bounds,
    workArea,
    size: { width: bounds.width, height: bounds.height },
    workAreaSize: { width: workArea.width, height: workArea.height },
    scaleFactor: 1,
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
    nativeOrigin: { x: bounds.x, y: bounds.y },
  }
}

const WITHOUT_DISPLAY = { x: 0, y: 0, width: 1600, height: 900 }

function overlap(a: Rectangle, b: Rectangle) {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return Math.max(0, width) * Math.max(0, height)
}

function distance({ x, y }: Point, { bounds }: Display) {
  const dx = Math.max(bounds.x - x, 0, x - bounds.x - bounds.width + 1)
  const dy = Math.max(bounds.y - y, 0, y - bounds.y - bounds.height + 1)
  return Math.hypot(dx, dy)
}

/** The displays, as the desktop last described them. */
class HostScreen extends emitterOf('screen') {
  #displays = [display(1, WITHOUT_DISPLAY, WITHOUT_DISPLAY)]
  #cursor: Point = { x: 0, y: 0 }

  describe(areas: { bounds: Rectangle; workArea: Rectangle }[]) {
    this.#displays = areas.map(({ bounds, workArea }, index) =>
      display(index + 1, bounds, workArea),
    )
  }

  moveCursor(cursor: Point) {
    this.#cursor = cursor
  }

  getPrimaryDisplay() {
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

  getDisplayMatching(area: Rectangle) {
    const [best] = this.#displays.toSorted(
      (a, b) => overlap(area, b.bounds) - overlap(area, a.bounds),
    )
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
>
