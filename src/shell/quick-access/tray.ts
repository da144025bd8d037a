/** The icon in the menu bar of macOS, with a menu of the quick actions. */
import {
  app,
  Menu,
  type MenuItemConstructorOptions,
  nativeTheme,
  systemPreferences,
  Tray,
} from 'electron'
import { toAppLanguage } from '@/common/app-language'
import { type QuickChoice, type QuickEntry, quickEntries } from '@/common/quick-menu'
import type { AppLanguage, SimultaneousStatus } from '../bridge/contract'
import { requestAppQuit } from '../close-protocol'
import { showTextTranslateWindow } from '../text-translate-window'
import { bringForward, mainWindow, sendTo } from '../windows'
import type { QuickAccess } from '.'
import { invokeAction } from './actions'
import { labels } from './labels'
import { loadMenuIcon, loadTrayIcon } from './menu-icons'
import { savedShortcuts } from './shortcuts'

let icon: Tray | undefined
let appearance: number | undefined
let simultaneousStatus: SimultaneousStatus = 'idle'
let isEnterpriseAccount = false
let language: AppLanguage = 'zh-cn'
let systemIsDark = false

export const tray: QuickAccess = {
  name: 'Tray',
  start() {
    language = toAppLanguage(app.getSystemLocale())
    systemIsDark = readSystemIsDark()
    icon = new Tray(loadTrayIcon())
    showLanguage()
    appearance = systemPreferences.subscribeNotification(
      'AppleInterfaceThemeChangedNotification',
      () => {
        systemIsDark = readSystemIsDark()
        rebuildMenu()
      },
    )
  },
  setLanguage(value) {
    if (value === language) return
    language = value
    showLanguage()
  },
  setSimultaneousStatus(value) {
    simultaneousStatus = value
    rebuildMenu()
  },
  setEnterpriseAccount(value) {
    if (value === isEnterpriseAccount) return
    isEnterpriseAccount = value
    rebuildMenu()
  },
  destroy() {
    if (appearance !== undefined) systemPreferences.unsubscribeNotification(appearance)
    icon?.destroy()
    icon = undefined
  },
}

/** The application itself is always light, so its own appearance says nothing about the menu bar. */
function readSystemIsDark() {
  const { themeSource } = nativeTheme
  nativeTheme.themeSource = 'system'
  const isDark = nativeTheme.shouldUseDarkColors
  nativeTheme.themeSource = themeSource
  return isDark
}

function showLanguage() {
  icon?.setToolTip(labels[language].appName)
  rebuildMenu()
}

function rebuildMenu() {
  icon?.setContextMenu(Menu.buildFromTemplate(menuItems()))
}

function menuItems(): MenuItemConstructorOptions[] {
  const texts = labels[language]
  const shortcuts = savedShortcuts()
  const [first, second] = quickEntries({ shortcuts, simultaneousStatus, isEnterpriseAccount })
  const item = ({ text, icon, accelerator, choice }: QuickEntry) => ({
    label: texts[text],
    icon: loadMenuIcon(icon, systemIsDark),
    accelerator: accelerator || undefined,
    click: () => choose(choice),
  })
  return [
    ...first.map(item),
    { type: 'separator' },
    ...second.map(item),
    { type: 'separator' },
    {
      label: texts.openApp,
      accelerator: shortcuts.openClient || undefined,
      click: () => bringForward(mainWindow()),
    },
    { label: texts.quitApp, accelerator: 'CommandOrControl+Q', click: requestAppQuit },
  ]
}

function choose(choice: QuickChoice) {
  if (choice === 'translateText') showTextTranslateWindow()
  else if ('action' in choice) invokeAction(choice.action)
  else navigate(choice.path)
}

function navigate(path: string) {
  const window = mainWindow()
  window?.show()
  window?.focus()
  sendTo(window, 'tray.onNavigateTo', path)
}
