/** Where the floating ball and its panel go on the displays. */
import type { Point, Rectangle, Size } from 'electron'
import { clamp } from '../geometry'

/** The visible ball, and the transparent inset between it and the edges of its window. */
const BALL_SIZE = 40
const BALL_PADDING = 12
export const BALL_WINDOW_SIZE = BALL_SIZE + 2 * BALL_PADDING

/** Least distance of the ball's window from the edges; negative, since the window is larger than the ball. */
const BALL_HORIZONTAL_MARGIN = 8
const BALL_VERTICAL_MARGIN = -2
/** From the corner of the display, before the user has moved the ball. */
const FIRST_DISTANCE = 80

const PANEL_PADDING = 12
const GAP = 16
const MARGIN = 8

/** The nearest place of the ball's window that keeps the ball inside the work area. */
export function snap({ x, y }: Point, area: Rectangle): Point {
  return {
    x: clamp(
      x,
      area.x + BALL_HORIZONTAL_MARGIN,
      area.x + area.width - BALL_HORIZONTAL_MARGIN - BALL_WINDOW_SIZE,
    ),
    y: clamp(
      y,
      area.y + BALL_VERTICAL_MARGIN,
      area.y + area.height - BALL_VERTICAL_MARGIN - BALL_WINDOW_SIZE,
    ),
  }
}

/** The saved place as long as some display still has it, else a corner of the primary display. */
export function firstPosition(saved: Point | null, areas: Rectangle[], primary: Rectangle): Point {
  const isInside = (area: Rectangle) => {
    const { x, y } = snap(saved!, area)
    return x === saved!.x && y === saved!.y
  }
  if (saved && areas.some(isInside)) return saved
  return {
    x: primary.x + primary.width - FIRST_DISTANCE,
    y: primary.y + primary.height - FIRST_DISTANCE,
  }
}

/** The square around the visible ball. */
export const visibleBall = ({ x, y }: Point): Rectangle => ({
  x: x + BALL_PADDING,
  y: y + BALL_PADDING,
  width: BALL_SIZE,
  height: BALL_SIZE,
})

/** Beside the ball, on the side where there is room. */
export function panelPosition(ball: Rectangle, { width, height }: Size, area: Rectangle): Point {
  const right = ball.x + ball.width - width
  const x = right < area.x + MARGIN ? ball.x : right
  const below = ball.y + ball.height + GAP
  const y = below + height > area.y + area.height ? ball.y - height - GAP : below
  return {
    x: clamp(x, area.x + MARGIN, area.x + area.width - width - MARGIN),
    y: clamp(y, area.y + MARGIN, area.y + area.height - height - MARGIN),
  }
}

/** The panel's window around the panel. */
export const panelWindow = ({ x, y }: Point, { width, height }: Size): Rectangle => ({
  x: x - PANEL_PADDING,
  y: y - PANEL_PADDING,
  width: width + 2 * PANEL_PADDING,
  height: height + 2 * PANEL_PADDING,
})
