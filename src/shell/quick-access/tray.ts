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
import { type QuickAccessText, type QuickEntry, quickEntries } from '@/common/quick-menu'
import type { AppLanguage, SimultaneousStatus } from '../bridge/contract'
import { requestAppQuit } from '../close-protocol'
import { labels } from '../labels'
import { askMainPage } from '../main-page'
import { showTextTranslateWindow } from '../text-translate-window'
import { bringForward, mainWindow } from '../windows'
import type { QuickAccess } from '.'
import { invokeAction } from './actions'
import { loadMenuIcon, loadTrayIcon } from './menu-icons'
import { savedShortcuts } from './shortcuts'

/** What the log says of an action, and of its failure. */
const reports: Partial<Record<QuickAccessText, [step: string, failure: string]>> = {
  screenshotTranslate: ['Trigger screenshot translation', 'trigger screenshot'],
  quickSimultaneous: ['Trigger quick simultaneous', 'trigger simultaneous'],
  pauseSimultaneous: ['Pause simultaneous', 'pause simultaneous'],
  resumeSimultaneous: ['Resume simultaneous', 'resume simultaneous'],
  stopSimultaneous: ['Stop simultaneous', 'stop simultaneous'],
}

let icon: Tray | undefined
let appearance: number | undefined
let simultaneousStatus: SimultaneousStatus = 'idle'
let isEnterpriseAccount = false
let language: AppLanguage = 'zh-cn'
let systemIsDark = false

export const tray: QuickAccess = {
  name: 'Tray',
  start: createTray,
  setLanguage(value) {
    if (value === language) return
    language = value
    showLanguage()
  },
  setSimultaneousStatus(value) {
    console.log('[tray] setSimultaneousStatus called with status:', value)
    simultaneousStatus = value
    rebuildMenu()
    console.log('[tray] Menu rebuilt with status:', value)
  },
  setEnterpriseAccount(value) {
    if (value === isEnterpriseAccount) return
    isEnterpriseAccount = value
    rebuildMenu()
  },
  destroy: destroyTray,
}

function createTray() {
  language = toAppLanguage(app.getSystemLocale())
  systemIsDark = readSystemIsDark()
  icon = new Tray(loadTrayIcon())
  showLanguage()
  appearance = systemPreferences.subscribeNotification?.(
    'AppleInterfaceThemeChangedNotification',
    () => {
      console.log('[tray] macOS appearance changed, rebuilding menu')
      systemIsDark = readSystemIsDark()
      rebuildMenu()
    },
  )
}

function destroyTray() {
  if (appearance !== undefined) systemPreferences.unsubscribeNotification(appearance)
  icon?.destroy()
  icon = undefined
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
  console.log('[tray] buildMenu called, simultaneousStatus =', simultaneousStatus)
  const texts = labels[language]
  const shortcuts = savedShortcuts()
  console.log('[tray] Loaded shortcuts:', shortcuts)
  const [first, second] = quickEntries({ shortcuts, simultaneousStatus, isEnterpriseAccount })
  const item = (entry: QuickEntry) => ({
    label: texts[entry.text],
    icon: loadMenuIcon(entry.icon, systemIsDark),
    accelerator: entry.accelerator || undefined,
    click: () => choose(entry),
  })
  return [
    ...first.map(item),
    { type: 'separator' },
    ...second.map(item),
    { type: 'separator' },
    {
      label: texts.openApp,
      accelerator: shortcuts.openClient || undefined,
      click: showMainWindow,
    },
    { label: texts.quitApp, accelerator: 'CommandOrControl+Q', click: requestAppQuit },
  ]
}

function choose({ text, choice }: QuickEntry) {
  if (choice === 'translateText') return showTextTranslateWindow()
  if ('path' in choice) return navigate(choice.path)
  const [step, failure] = reports[text] ?? []
  console.log(`[tray] ${step}`)
  try {
    invokeAction(choice.action)
  } catch (error) {
    console.error(`[tray] Failed to ${failure}:`, error)
  }
}

function navigate(path: string) {
  console.log('[tray] Navigate to:', path)
  bringForward(mainWindow())
  askMainPage('tray.onNavigateTo', path)
}

function showMainWindow() {
  console.log('[tray] Show main window')
  bringForward(mainWindow())
}
