import type { Input, MenuItemConstructorOptions } from 'electron'
import { offered } from './not-offered'
import { simulatedSystem } from './system'

/** An entry of a menu; the layer has no menus of its own to draw, tests choose from them. */
class MenuItem {
  readonly label: string
  readonly role: MenuItemConstructorOptions['role']
  readonly type: NonNullable<MenuItemConstructorOptions['type']>
  readonly accelerator: string | undefined
  enabled: boolean
  visible: boolean
  readonly #click: MenuItemConstructorOptions['click']

  constructor(options: MenuItemConstructorOptions) {
    this.label = options.label ?? options.role ?? ''
    this.role = options.role
    this.type = options.type ?? 'normal'
    this.accelerator = options.accelerator
    this.enabled = options.enabled ?? true
    this.visible = options.visible ?? true
    this.#click = options.click
  }

  click() {
    this.#click?.(this as never, undefined, {} as never)
  }
}

type Role = NonNullable<MenuItemConstructorOptions['role']>

const isMac = simulatedSystem() === 'darwin'

/** What the menus of these roles hold, as far as the layer does it. */
const contents: Partial<Record<Role, Role[]>> = {
  appMenu: ['quit'],
  fileMenu: ['close'],
  viewMenu: ['reload', 'forceReload', 'togglefullscreen'],
  windowMenu: isMac ? ['minimize'] : ['minimize', 'close'],
}

const keys: Partial<Record<string, Role>> = {
  'control+f4': 'close',
  'control+m': 'minimize',
  'control+q': 'quit',
  'control+r': 'reload',
  'control+shift+r': 'forceReload',
  'control+w': 'close',
  f11: 'togglefullscreen',
}

/** The menu that Electron makes where an application sets none. */
const DEFAULT: Role[] = ['appMenu', 'fileMenu', 'viewMenu', 'windowMenu']

let application: Role[] = DEFAULT

/** The entry of the application's menu that a key combination chooses. */
export function roleOfKey({ key, control, meta, shift, alt }: Input): Role | undefined {
  const held = [(control || meta) && 'control', alt && 'alt', shift && 'shift']
  const role = keys[[...held, key.toLowerCase()].filter(Boolean).join('+')]
  return role && application.some(menu => contents[menu]?.includes(role)) ? role : undefined
}

export class Menu {
  readonly items: MenuItem[] = []

  static setApplicationMenu(menu: Menu | null) {
    application = menu?.items.flatMap(({ role }) => role ?? []) ?? []
  }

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
