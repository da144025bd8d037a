/** Translated regions that stay on the desktop, each in a small window above all others. */
import {
  app,
  type BrowserWindow,
  clipboard,
  type Display,
  dialog,
  type Rectangle,
  screen,
  type WebContents,
} from 'electron'
import { MAX_PINS } from '@/common/pins'
import { openBareWindow } from '../bare-window'
import type { PinPayload, ShownImage, TextChoice } from '../bridge/contract'
import { contains } from '../geometry'
import { labels } from '../labels'
import { currentLanguage } from '../language'
import { loadPage } from '../pages'
import { isOnDisplay } from '../window-habits'
import { sendTo } from '../windows'
import { copyImage, saveImage } from './image'
import { PinMenuManager } from './pin-menu-manager'

/** How much larger than its picture the window is: room for the shadow. */
const MARGIN = 40
/**
 * The least width and height that resize gives a window, margin included.
 */
const MIN_EDGE = 60
/** Where a pin goes when its display is taken away, from the corner of the primary one. */
const RELOCATION = 100

/**
 * One open pin. The payload stays as it was handed in; what changes later is kept in showing and
 * bounds.
 */
interface PinRecord {
  id: string
  window: BrowserWindow
  payload: PinPayload
  showing: ShownImage
  /** May hold fractions of a pixel; the window has them rounded. */
  bounds: Rectangle
}

/** What the menu of a pin can do; nothing happens for a pin that has gone. */
export interface PinActions {
  copyImage(id: string): Promise<void>
  saveImage(id: string): Promise<void>
  toggleShowing(id: string, to?: ShownImage): void
  copyText(id: string, format: TextChoice): Promise<void>
  close(id: string): void
}

/**
 * Keeps the open pins by id. A record normally leaves the map when its window reports that it has
 * closed, so the methods look pins up through #alive and do nothing for an id that is gone.
 */
export class PinManager {
  readonly #pins = new Map<string, PinRecord>()
  #idCounter = 0
  #onCountChanged: (() => void) | undefined
  /**
   * Built before the constructor's body runs. The actions only capture the manager here and look
   * up their pin when they are called.
   */
  readonly menuManager = new PinMenuManager(this.#buildMenuActions())

  constructor() {
    screen.on('display-removed', (_, removed) => {
      for (const pin of this.#pins.values()) this.#leaveDisplay(pin, removed)
    })
  }

  setOnCountChanged(listener: () => void) {
    this.#onCountChanged = listener
  }

  getCount() {
    return this.#pins.size
  }

  /** Answers the new pin's id, or nothing when there are enough. */
  create(payload: PinPayload) {
    if (this.#pins.size >= MAX_PINS) return undefined
    // The counter keeps ids apart even when two pins are made within the same millisecond.
    const id = `pin-${++this.#idCounter}-${Date.now()}`
    const { x, y, width, height } = payload.bounds
    // The payload's size is that of the picture: 200 by 100 becomes a window of 240 by 140 at the
    // same corner.
    const bounds = { x, y, width: width + MARGIN, height: height + MARGIN }
    const window = openPinWindow(id, rounded(bounds))
    const pin = { id, window, payload, showing: payload.showing ?? 'translated', bounds }
    this.#pins.set(id, pin)
    // Covers every way a window can go: by the menu, by its page or by a crash. After closeAll the
    // record is already gone and the delete has no effect, but the listener still runs.
    window.on('closed', () => {
      this.#pins.delete(id)
      this.#onCountChanged?.()
    })
    this.#onCountChanged?.()
    return id
  }

  /** The page listens now, and has heard nothing before. */
  sendInitPayload(page: WebContents) {
    // Pages are told apart by their contents, not by an id they send. Destroyed windows are passed
    // over before their contents are looked at.
    const pin = [...this.#pins.values()].find(
      ({ window }) => !window.isDestroyed() && window.webContents === page,
    )
    if (!pin) return
    const { id, window, payload, showing } = pin
    // The current choice overrides the one in the payload, which may be missing.
    sendTo(window, 'pin.onInitPayload', { id, payload: { ...payload, showing } })
  }

  /**
   * The record stays until the window's closed event. The menu closes whichever pin it belongs to.
   */
  close(id: string) {
    this.#alive(id)?.window.close()
    this.menuManager.close()
  }

  closeAll() {
    // Copied first, since the map is emptied before the windows close. The count is 0 from then
    // on, so each closing window reports 0 and not a falling number.
    const pins = [...this.#pins.values()]
    this.#pins.clear()
    for (const { window } of pins) if (!window.isDestroyed()) window.close()
    this.menuManager.close()
  }

  /** Takes the size of the picture. */
  resize(id: string, width: number, height: number) {
    const pin = this.#alive(id)
    if (!pin) return
    // The limit applies to the whole window: a picture 10 wide gives 10 + 40 = 50 and is raised to
    // 60, one 200 wide gives 240. The upper left corner stays where it is.
    pin.bounds.width = Math.max(MIN_EDGE, Math.round(width) + MARGIN)
    pin.bounds.height = Math.max(MIN_EDGE, Math.round(height) + MARGIN)
    pin.window.setBounds(rounded(pin.bounds))
  }

  move(id: string, deltaX: number, deltaY: number) {
    const pin = this.#alive(id)
    if (!pin) return
    // Added to the unrounded position so that small steps are not lost: three moves of 0.4 add up
    // to 1.2 and shift the window by one pixel, while rounding each step would never move it.
    pin.bounds.x += deltaX
    pin.bounds.y += deltaY
    pin.window.setBounds(rounded(pin.bounds))
  }

  showContextMenu(id: string) {
    const pin = this.#alive(id)
    if (!pin) return
    this.menuManager.show(id, screen.getCursorScreenPoint(), {
      showing: pin.showing,
      hasOriginalText: Boolean(pin.payload.originalText),
      hasTranslatedText: Boolean(pin.payload.translatedText),
      locale: app.getLocale(),
    })
  }

  /**
   * Undefined for an unknown id as well as for a window that is destroyed but still in the map.
   */
  #alive(id: string) {
    const pin = this.#pins.get(id)
    return pin?.window.isDestroyed() ? undefined : pin
  }

  #leaveDisplay(pin: PinRecord, { bounds: removed }: Display) {
    if (pin.window.isDestroyed()) return
    // A pin stays only if it does not lie within the removed display and is still on a remaining
    // one. Otherwise it goes to the primary display with its size unchanged; with that display at
    // 0, 0 it lands at 100, 100.
    if (!contains(removed, pin.bounds) && isOnDisplay(pin.bounds)) return
    const { bounds } = screen.getPrimaryDisplay()
    pin.bounds.x = bounds.x + RELOCATION
    pin.bounds.y = bounds.y + RELOCATION
    pin.window.setBounds(rounded(pin.bounds))
  }

  /** The menu that was chosen from is gone, so a message of its own tells of a failure. */
  async #attempt(
    id: string,
    failure: 'copyFailed' | 'saveFailed',
    run: (pin: PinRecord) => Promise<unknown>,
  ) {
    const pin = this.#alive(id)
    if (!pin) return
    try {
      // Awaited inside the try, so that a throw and a rejection both reach the catch. A cancelled
      // save resolves with ok false and shows no message.
      await run(pin)
    } catch (error) {
      console.error(`[pin] ${failure}:`, error)
      // The pin may have closed while the action ran, and a destroyed window can't own a dialog.
      if (pin.window.isDestroyed()) return
      const message = labels[currentLanguage() ?? 'zh-cn'][failure]
      await dialog.showMessageBox(pin.window, { type: 'error', message })
    }
  }

  #buildMenuActions(): PinActions {
    return {
      copyImage: id => this.#attempt(id, 'copyFailed', pin => copyImage(shownImage(pin))),
      saveImage: id =>
        this.#attempt(id, 'saveFailed', pin => saveImage(pin.window, shownImage(pin))),
      toggleShowing: (id, to) => {
        const pin = this.#alive(id)
        if (!pin) return
        // An explicit choice wins; without one the picture flips. The record changes before the
        // page is told, so copying and saving follow the new choice at once.
        pin.showing = to ?? (pin.showing === 'translated' ? 'original' : 'translated')
        sendTo(pin.window, 'pin.onShowingChanged', { showing: pin.showing })
      },
      copyText: (id, format) =>
        this.#attempt(id, 'copyFailed', pin => clipboard.writeText(textOf(pin.payload, format))),
      close: id => this.close(id),
    }
  }
}

function openPinWindow(id: string, bounds: Rectangle) {
  const window = openBareWindow({ ...bounds, fullscreenable: false, thickFrame: false })
  // Only its page could close it.
  window.webContents.on('render-process-gone', () => window.destroy())
  // Not awaited: the caller gets the window at once, and the page asks for its payload when it
  // listens.
  void loadPage(window, 'pinned-image', { pinId: id })
  return window
}

const rounded = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
})

const shownImage = ({ showing, payload }: PinRecord) =>
  showing === 'translated' ? payload.translatedImage : payload.originalImage

/**
 * A missing text counts as empty. Any format other than the two named ones gives both texts, the
 * original first, with an empty line between them.
 */
function textOf({ originalText = '', translatedText = '' }: PinPayload, format: TextChoice) {
  if (format === 'translated') return translatedText
  if (format === 'original') return originalText
  return `${originalText}\n\n${translatedText}`
}

let manager: PinManager | undefined

export function getPinManager() {
  manager ??= new PinManager()
  return manager
}

/**
 * Unlike getPinManager, this doesn't create a manager just to close nothing.
 */
export function closePins() {
  manager?.closeAll()
}
