import type { MenuItemConstructorOptions } from 'electron'
import { offered } from './not-offered'

/** An entry of a menu; the layer has no menus of its own to draw, tests choose from them. */
export class MenuItem {
  readonly label: string
  readonly type: NonNullable<MenuItemConstructorOptions['type']>
  readonly accelerator: string | undefined
  readonly icon: MenuItemConstructorOptions['icon']
  readonly submenu: Menu | undefined
  enabled: boolean
  visible: boolean
  checked: boolean
  readonly #click: MenuItemConstructorOptions['click']

  constructor(options: MenuItemConstructorOptions) {
    const { submenu, type } = options
    this.label = options.label ?? options.role ?? ''
    this.type = type ?? (submenu ? 'submenu' : 'normal')
    this.accelerator = options.accelerator
    this.icon = options.icon
    this.enabled = options.enabled ?? true
    this.visible = options.visible ?? true
    this.checked = options.checked ?? false
    this.submenu = Array.isArray(submenu)
      ? Menu.buildFromTemplate(submenu)
      : (submenu as Menu | undefined)
    this.#click = options.click
  }

  click() {
    if (this.type === 'checkbox') this.checked = !this.checked
    this.#click?.(this as never, undefined, {} as never)
  }
}

export class Menu {
  readonly items: MenuItem[] = []

  static buildFromTemplate(template: MenuItemConstructorOptions[]) {
    const menu = new Menu()
    for (const options of template) menu.append(new MenuItem(options))
    return menu
  }

  append(item: MenuItem) {
    this.items.push(item)
  }
}
offered('Menu', Menu.prototype)
