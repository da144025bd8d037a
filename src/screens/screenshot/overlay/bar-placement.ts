/** Where the action bar and what opens from it find room on the display. */
import type { Point, Rectangle, Size } from '@/shell/bridge/contract'
import { clamp } from './selection'

export const BAR_HEIGHT = 48
const SAFE_GAP = 8
const PANEL_GAP = 12
const LANG_PANEL_WIDTH = 520
const LANG_PANEL_HEIGHT = 144
const DROPDOWN_HEIGHT = 110

/** Below the selection, else above it, else inside; its right end at the selection's where it fits. */
export function placeBar(selection: Rectangle, display: Size, barWidth: number): Point {
  const right = selection.x + selection.width
  const bottom = selection.y + selection.height
  const x = right - barWidth < 0 ? selection.x : right - barWidth

  const below = bottom + SAFE_GAP
  const above = selection.y - BAR_HEIGHT - SAFE_GAP
  const inside = bottom - BAR_HEIGHT - SAFE_GAP
  const fitsBelow = below + BAR_HEIGHT <= display.height
  const y = fitsBelow ? below : above >= SAFE_GAP ? above : inside

  // A window may reach beyond its display, the bar may not.
  return {
    x: clamp(x, 0, display.width - barWidth),
    y: clamp(y, 0, display.height - BAR_HEIGHT),
  }
}

export interface Placement {
  side: 'above' | 'below'
  align: 'left' | 'right'
}

/** For the languages, which hang from the bar below or above their button. */
export const placePanel = (button: DOMRect, display: Size): Placement => ({
  side: display.height - button.bottom < LANG_PANEL_HEIGHT + PANEL_GAP ? 'above' : 'below',
  align: display.width - button.left < LANG_PANEL_WIDTH + 20 ? 'right' : 'left',
})

export function placeMenu(button: DOMRect, display: Size): Placement['side'] {
  const room = display.height - button.bottom
  return room < DROPDOWN_HEIGHT && button.top > room ? 'above' : 'below'
}
