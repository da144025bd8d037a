/*
 * Stands in for a tray icon by remembering its tool tip and menu, so that they can be read and
 * used without anything being drawn. A tray is listed in `openTrays()` from its construction until
 * `destroy()`.
 */
import type { Menu } from './menu'
import { emitterOf } from './not-offered'

const trays = new Set<Tray>()

/** An icon in the menu bar. The layer can't draw there; tests read it and choose from its menu. */
export class Tray extends emitterOf('Tray') {
  #toolTip = ''
  #menu: Menu | null = null

  constructor(_image: unknown) {
    super()
    trays.add(this)
  }

  setToolTip(toolTip: string) {
    this.#toolTip = toolTip
  }

  setContextMenu(menu: Menu | null) {
    this.#menu = menu
  }

  destroy() {
    trays.delete(this)
  }

  describe() {
    const items = this.#menu?.items.filter(item => item.visible) ?? []
    return {
      toolTip: this.#toolTip,
      items: items.map(({ label, type, accelerator, enabled }) => ({
        label,
        type,
        accelerator,
        enabled,
      })),
    }
  }

  choose(label: string) {
    const item = this.#menu?.items.find(item => item.label === label && item.visible)
    // Takes the first visible entry of that label; if it is disabled, this throws even if a later
    // one is enabled.
    if (!item?.enabled) throw new Error(`The menu has no entry "${label}" to choose`)
    item.click()
  }
}

export const openTrays = () => [...trays]
