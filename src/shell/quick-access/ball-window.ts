/** The small ball above all other windows, and how it is dragged. */
import { type BrowserWindow, type Display, type Point, screen } from 'electron'
import { openBareWindow } from '../bare-window'
import { reloadCrashedPage } from '../crashed-page'
import { contains } from '../geometry'
import { loadPage } from '../pages'
import { onRest } from '../window-habits'
import { BALL_WINDOW_SIZE, firstPosition, snap, visibleBall } from './ball-geometry'

const size = { width: BALL_WINDOW_SIZE, height: BALL_WINDOW_SIZE }

let window: BrowserWindow | undefined
/** Where the ball was when the current drag began. */
let origin: Point | undefined

export function openBall(saved: Point | null, savePosition: (position: Point) => void) {
  if (window) return
  const areas = screen.getAllDisplays().map(display => display.workArea)
  const ball = openBareWindow({
    ...size,
    ...firstPosition(saved, areas, screen.getPrimaryDisplay().workArea),
    focusable: false,
    show: false,
  })
  window = ball
  ball.setVisibleOnAllWorkspaces(true)
  ball.once('ready-to-show', () => ball.showInactive())
  onRest(ball, ({ x, y }) => savePosition({ x, y }))
  ball.webContents.on('render-process-gone', () => reloadCrashedPage(ball.webContents))
  ball.on('closed', () => {
    if (window === ball) window = undefined
  })
  void loadPage(ball, 'floating-ball')
}

export function closeBall() {
  window?.destroy()
  window = undefined
}

export function ballPosition(): Point | undefined {
  if (!window) return
  const { x, y } = window.getBounds()
  return { x, y }
}

export function isCursorOverBall() {
  const position = ballPosition()
  return position !== undefined && contains(visibleBall(position), screen.getCursorScreenPoint())
}

export function startDrag() {
  origin = ballPosition()
}

/** The offset counts from the start of the drag. The ball may leave the displays on its way. */
export function drag({ dx, dy }: { dx: number; dy: number }) {
  if (origin) moveTo({ x: Math.round(origin.x + dx), y: Math.round(origin.y + dy) })
}

export function endDrag() {
  origin = undefined
  moveInto(screen.getDisplayNearestPoint(screen.getCursorScreenPoint()))
}

/** After its display has been taken away, or has become smaller. */
export function bringBallBack() {
  if (window) moveInto(screen.getDisplayMatching(window.getBounds()))
}

function moveInto({ workArea }: Display) {
  const position = ballPosition()
  if (!position) return
  const { x, y } = snap(position, workArea)
  if (x !== position.x || y !== position.y) moveTo({ x, y })
}

/** With its size, which a display of another scale would change otherwise. */
const moveTo = (position: Point) => window?.setBounds({ ...position, ...size })
