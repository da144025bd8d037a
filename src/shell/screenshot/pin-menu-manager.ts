/** The context menu of the pinned images: a window of its own, since a pin may be smaller than it. */
import { type BrowserWindow, type Point, screen } from 'electron'
import { openBareWindow } from '../bare-window'
import type { PinMenuAction, PinMenuState, Rectangle, Size } from '../bridge/contract'
import { loadPage } from '../pages'
import type { PinActions } from './pin-manager'
import {
  adjustPosition,
  computeMenuHeight,
  computeSubmenuPosition,
  computeWindowHeight,
  MENU_VISUAL_WIDTH,
  MENU_WINDOW_WIDTH,
} from './pin-menu-geometry'

/** A window that has only just opened may lose the focus once more without the user's doing. */
const FOCUS_DELAY = 100

/**
 * Holds at most one open menu for all the pins. The page of the menu fetches its state through
 * stateFor, and its choice comes back through handleAction, which passes it on to the pin's
 * actions.
 */
export class PinMenuManager {
  #menu: { window: BrowserWindow; state: PinMenuState } | undefined
  readonly #actions: PinActions

  constructor(actions: PinActions) {
    this.#actions = actions
  }

  show(pinId: string, cursor: Point, state: Omit<PinMenuState, 'pinId'>) {
    this.close()
    // Two sizes: the visible menu decides whether it flips at the cursor, the larger window with
    // room for submenus decides how far it is pushed inside.
    const visible = { width: MENU_VISUAL_WIDTH, height: computeMenuHeight(state) }
    const size = { width: MENU_WINDOW_WIDTH, height: computeWindowHeight(state) }
    const { workArea } = screen.getDisplayNearestPoint(cursor)
    const window = openMenuWindow(pinId, {
      ...adjustPosition(cursor, visible, size, workArea),
      ...size,
    })
    const menu = { window, state: { pinId, ...state } }
    this.#menu = menu
    window.on('closed', () => {
      // The event of an older window may arrive when the next menu is already open, and must not
      // clear that one.
      if (this.#menu === menu) this.#menu = undefined
    })
  }

  close() {
    const window = this.#menu?.window
    // Forgotten before the window closes, so that stateFor and placeSubmenu stop answering for it
    // at once.
    this.#menu = undefined
    if (window && !window.isDestroyed()) window.close()
  }

  /** What the menu of this pin shows, while it is open. */
  stateFor(pinId: string) {
    return this.#menu?.state.pinId === pinId ? this.#menu.state : undefined
  }

  placeSubmenu(anchor: Rectangle, size: Size) {
    if (!this.#menu) return null
    // The anchor is relative to the window, so the window's position is needed to tell whether the
    // submenu fits on the screen. The window's upper left corner picks the display.
    const window = this.#menu.window.getBounds()
    const { workArea } = screen.getDisplayNearestPoint(window)
    return computeSubmenuPosition(anchor, size, window, workArea)
  }

  async handleAction(pinId: string, action: PinMenuAction) {
    // The menu goes first, so it does not stand over a dialog that the action opens. The action
    // needs only the pin's id, not the menu's state.
    this.close()
    switch (action.type) {
      case 'copyImage':
        return this.#actions.copyImage(pinId)
      case 'saveImage':
        return this.#actions.saveImage(pinId)
      case 'toggleShowing':
        return this.#actions.toggleShowing(pinId, action.to)
      case 'copyText':
        return this.#actions.copyText(pinId, action.format)
      case 'close':
        return this.#actions.close(pinId)
    }
  }
}

function openMenuWindow(pinId: string, bounds: Rectangle) {
  const window = openBareWindow(bounds)
  const { webContents } = window
  webContents.once('did-finish-load', () => {
    setTimeout(() => {
      if (window.isDestroyed()) return
      window.focus()
      // Attached only after the delay: a loss of focus during opening would otherwise close the
      // menu right away.
      window.on('blur', () => window.close())
    }, FOCUS_DELAY)
  })
  webContents.on('did-fail-load', (_, code, description) =>
    console.error('[PinMenuManager] menu window failed to load:', code, description),
  )
  void loadPage(window, 'pinned-menu', { pinId })
  return window
}
