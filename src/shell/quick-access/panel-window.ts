/** The menu beside the floating ball. Once open it stays loaded: closed, it is only out of sight and reach. */
import { type BrowserWindow, type Point, type Size, screen } from 'electron'
import { openBareWindow } from '../bare-window'
import type { FloatingBallMenuState } from '../bridge/contract'
import { loadPage } from '../pages'
import { sendTo } from '../windows'
import { BALL_WINDOW_SIZE, panelPosition, panelWindow, visibleBall } from './ball-geometry'
import { ballPosition, isCursorOverBall } from './ball-window'

export interface Panel {
  size: Size
  state: FloatingBallMenuState
}

let window: BrowserWindow | undefined
let isOpen = false

export const isPanelOpen = () => isOpen

export function preparePanel({ size }: Panel) {
  if (window) return
  const panel = openBareWindow({
    ...panelWindow({ x: 0, y: 0 }, size),
    // Keeps it out of the list of windows on Windows, where it stays visible.
    type: 'toolbar',
    movable: false,
    show: false,
  })
  window = panel
  panel.on('blur', () => {
    // The click on the ball that takes the focus toggles the panel itself.
    if (!isOpen || isCursorOverBall()) return
    console.log('[floating-ball] panel blur -> hide')
    hidePanel()
  })
  // The next opening makes a new one.
  panel.webContents.on('render-process-gone', () => panel.destroy())
  panel.on('closed', () => {
    if (window !== panel) return
    window = undefined
    isOpen = false
  })
  void loadPage(panel, 'floating-ball-panel')
}

/** Fits the panel to its menu and to the place of the ball. */
export function updatePanel({ size, state }: Panel) {
  const position = ballPosition()
  if (!window || !position) return
  window.setBounds(panelWindow(placeBeside(position, size), size))
  sendTo(window, 'floatingBall.onMenuStateChanged', state)
}

function placeBeside(ball: Point, size: Size) {
  const around = { ...ball, width: BALL_WINDOW_SIZE, height: BALL_WINDOW_SIZE }
  return panelPosition(visibleBall(ball), size, screen.getDisplayMatching(around).workArea)
}

export function showPanel(panel: Panel) {
  if (!ballPosition()) return console.log('[floating-ball] showPanel aborted: ballWin destroyed')
  preparePanel(panel)
  updatePanel(panel)
  isOpen = true
  window?.setIgnoreMouseEvents(false)
  window?.setOpacity(1)
  window?.setAlwaysOnTop(true, 'screen-saver')
  window?.show()
  window?.focus()
}

export function hidePanel() {
  isOpen = false
  if (!window?.isVisible()) return
  window.setOpacity(0)
  window.setIgnoreMouseEvents(true)
  // Otherwise the system would take the focus from whatever the chosen entry has opened.
  if (!window.isFocused()) return
  // The focus goes to the next window below, which among those above all others would be the ball.
  window.setAlwaysOnTop(false)
  window.blur()
}

export function closePanel() {
  isOpen = false
  window?.destroy()
  window = undefined
}
