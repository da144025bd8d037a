/** The ball that floats above all windows on Windows; a click on it opens a panel of quick actions. */
import { app, type Point, screen } from 'electron'
import { toAppLanguage } from '@/common/app-language'
import type { AppLanguage, SimultaneousStatus } from '../bridge/contract'
import { serve } from '../bridge/serve'
import { toPoint } from '../geometry'
import { JsonFile } from '../json-file'
import { askMainPage } from '../main-page'
import { bringForward, broadcast, mainWindow } from '../windows'
import type { QuickAccess } from '.'
import { invokeAction } from './actions'
import { bringBallBack, closeBall, drag, endDrag, openBall, startDrag } from './ball-window'
import {
  closePanel,
  hidePanel,
  isPanelOpen,
  type Panel,
  preparePanel,
  showPanel,
  updatePanel,
} from './panel-window'
import { SHORTCUT_ACTIONS, savedShortcuts } from './shortcuts'

interface FloatingBallConfig {
  version: number
  enabled: boolean
  /** Of the ball's window; nothing until the ball has been moved. */
  position: Point | null
}

const file = new JsonFile<FloatingBallConfig>(
  'floating-ball-config.json',
  ({ version, enabled, position }) => ({
    version: typeof version === 'number' ? version : 1,
    enabled: typeof enabled === 'boolean' ? enabled : true,
    position: toPoint(position),
  }),
)

/** The sizes of the menu that the panel's page draws. */
const PANEL_WIDTHS: Record<AppLanguage, number> = { 'zh-cn': 176, 'en-us': 248 }
const PANEL_HEIGHT_ENTERPRISE = 186
const PANEL_HEIGHT_IDLE = 250
const PANEL_HEIGHT_SIM = 284

let config: FloatingBallConfig
let simultaneousStatus: SimultaneousStatus = 'idle'
let isEnterpriseAccount = false
let language: AppLanguage = 'zh-cn'

export const floatingBall: QuickAccess = {
  name: 'Floating ball',
  start: initFloatingBall,
  setLanguage(value) {
    if (value === language) return
    language = value
    updatePanel(panel())
  },
  setSimultaneousStatus(value) {
    if (value === simultaneousStatus) return
    simultaneousStatus = value
    if (isPanelOpen()) updatePanel(panel())
  },
  setEnterpriseAccount(value) {
    if (value === isEnterpriseAccount) return
    isEnterpriseAccount = value
    updatePanel(panel())
  },
  destroy: destroyFloatingBall,
}

function initFloatingBall() {
  language = toAppLanguage(app.getSystemLocale())
  config = file.read()
  serveFloatingBall()
  screen.on('display-removed', bringBallBack)
  screen.on('display-metrics-changed', bringBallBack)
  // The main window comes first.
  mainWindow()?.once('show', openWindows)
}

function openWindows() {
  if (!config.enabled) return
  openBall(config.position, savePosition)
  preparePanel(panel())
}

function serveFloatingBall() {
  serve('floatingBall', {
    openPanel() {
      if (isPanelOpen()) hidePanel()
      else showPanel(panel())
    },
    closePanel: hidePanel,
    invoke(action) {
      if (!SHORTCUT_ACTIONS.includes(action)) {
        return console.warn('[floating-ball] invalid action:', action)
      }
      if (isEnterpriseAccount && action === 'openSi') {
        return console.warn('[floating-ball] enterprise account cannot invoke:', action)
      }
      const window = mainWindow()
      // The panel has the focus now, so the capture couldn't tell that the window was in use.
      const isOnScreen = window?.isVisible() === true && !window.isMinimized()
      invokeAction(action, { restoreMainAfterCapture: isOnScreen })
    },
    navigate,
    setEnabled,
    getEnabled: () => config.enabled,
    getMenuState: () => panel().state,
    savePosition(value) {
      const position = toPoint(value)
      if (position) savePosition(position)
    },
    dragStart() {
      hidePanel()
      startDrag()
    },
    dragMove(offset) {
      if (Number.isFinite(offset?.dx) && Number.isFinite(offset?.dy)) drag(offset)
    },
    dragEnd: endDrag,
  })
}

function panel(): Panel {
  return {
    size: { width: PANEL_WIDTHS[language], height: panelHeight() },
    state: { shortcuts: savedShortcuts(), simultaneousStatus, isEnterpriseAccount },
  }
}

function panelHeight() {
  if (isEnterpriseAccount) return PANEL_HEIGHT_ENTERPRISE
  return simultaneousStatus === 'idle' ? PANEL_HEIGHT_IDLE : PANEL_HEIGHT_SIM
}

function navigate(path: unknown) {
  if (typeof path !== 'string' || !path.startsWith('/')) {
    return console.warn('[floating-ball] invalid navigate path:', path)
  }
  if (isEnterpriseAccount && path === '/ta-zu') {
    return console.warn('[floating-ball] enterprise account cannot navigate to:', path)
  }
  bringForward(mainWindow())
  askMainPage('tray.onNavigateTo', path)
}

function setEnabled(enabled: unknown) {
  if (typeof enabled !== 'boolean' || enabled === config.enabled) return
  config.enabled = enabled
  save()
  if (enabled) openBall(config.position, savePosition)
  else destroyFloatingBall()
  broadcast('floatingBall.onEnabledChanged', enabled)
}

function destroyFloatingBall() {
  closeBall()
  closePanel()
}

function savePosition(position: Point) {
  config.position = position
  save()
}

function save() {
  file.write(config).catch(error => console.error('[floating-ball-config] save failed:', error))
}
