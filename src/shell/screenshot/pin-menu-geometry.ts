/** How large a pin's context menu is, and where it and its submenus fit on the screen. */
import type { PinMenuState, Point, Rectangle, Size, SubmenuPlacement } from '../bridge/contract'
import { clamp } from '../geometry'

export const MENU_VISUAL_WIDTH = 128
const MENU_ITEM_HEIGHT = 32
const MENU_PADDING_VERTICAL = 8
const MENU_SHADOW_RESERVE = 16
const MAX_SUBMENU_ITEMS = 3
/** Wide enough for a submenu beside the menu. */
export const MENU_WINDOW_WIDTH = 280
const SUBMENU_GAP = 8
/** A submenu starts this much above its item, so that their texts are level. */
const SUBMENU_LIFT = 4

type Texts = Pick<PinMenuState, 'hasOriginalText' | 'hasTranslatedText'>

const hasText = ({ hasOriginalText, hasTranslatedText }: Texts) =>
  hasOriginalText || hasTranslatedText

const heightOf = (items: number) => items * MENU_ITEM_HEIGHT + MENU_PADDING_VERTICAL

export const computeMenuHeight = (texts: Texts) => heightOf(hasText(texts) ? 5 : 3)

export function computeWindowHeight(texts: Texts) {
  const menu = computeMenuHeight(texts)
  if (!hasText(texts)) return menu + MENU_SHADOW_RESERVE
  // The tallest submenu belongs to the fourth item.
  const item = MENU_PADDING_VERTICAL / 2 + 3 * MENU_ITEM_HEIGHT
  const submenuEnd = item - SUBMENU_LIFT + heightOf(MAX_SUBMENU_ITEMS)
  return Math.max(menu, submenuEnd) + MENU_SHADOW_RESERVE
}

/**
 * The menu opens at the cursor, or to the left of it and above it where it would leave the area. The
 * whole window stays inside too: macOS would push it back by itself, away from the cursor.
 */
export function adjustPosition(cursor: Point, visible: Size, window: Size, area: Rectangle): Point {
  const right = area.x + area.width
  const bottom = area.y + area.height
  const x = cursor.x + visible.width > right ? cursor.x - visible.width : cursor.x
  const y = cursor.y + visible.height > bottom ? cursor.y - visible.height : cursor.y
  return {
    x: clamp(x, area.x, right - window.width),
    y: clamp(y, area.y, bottom - window.height),
  }
}

/** The anchor and the answer are in the menu window's coordinates. */
export function computeSubmenuPosition(
  anchor: Rectangle,
  submenu: Size,
  window: Point,
  area: Rectangle,
): SubmenuPlacement {
  const y = anchor.y - SUBMENU_LIFT
  const x = anchor.x + anchor.width + SUBMENU_GAP
  if (window.x + x + submenu.width <= area.x + area.width) return { x, y, side: 'right' }
  return { x: anchor.x - submenu.width - SUBMENU_GAP, y, side: 'left' }
}
