/** The quick way into the application: the tray menu on macOS, the floating ball on Windows. */
import type { AppLanguage, SimultaneousStatus } from '../bridge/contract'
import { serve } from '../bridge/serve'
import { heardByMainPage } from '../main-page'
import { recorderStatus } from '../realtime'
import { isMac, system } from '../system'
import { floatingBall } from './floating-ball'
import { serveShortcuts } from './shortcuts'
import { tray } from './tray'

export { isRecordingShortcut, registerSavedShortcuts, unregisterShortcuts } from './shortcuts'

export interface QuickAccess {
  name: 'Tray' | 'Floating ball'
  start(): void
  setLanguage(language: AppLanguage): void
  setSimultaneousStatus(status: SimultaneousStatus): void
  setEnterpriseAccount(isEnterprise: boolean): void
  destroy(): void
}

/** By the system that offers it. */
const entries: Partial<Record<string, QuickAccess>> = { darwin: tray, win32: floatingBall }

export const quickAccess = entries[system]

export function startQuickAccess() {
  if (!quickAccess) return
  quickAccess.start()
  console.log(`[main] ${quickAccess.name} ${isMac ? 'created' : 'initialized'} successfully`)
}

export function endQuickAccess() {
  if (!quickAccess) return
  quickAccess.destroy()
  console.log(`[main] ${quickAccess.name} destroyed`)
}

/** The page of the main window tells what the menus depend on. */
export function serveQuickAccess() {
  serveShortcuts()
  // The page may be gone when a recording ends.
  recorderStatus.add(status => {
    if (status === 'idle') quickAccess?.setSimultaneousStatus('idle')
  })
  serve('tray', {
    onNavigateTo: heardByMainPage('tray.onNavigateTo'),
    setSimultaneousStatus(status) {
      console.log('[main] Simultaneous status changed:', status)
      quickAccess?.setSimultaneousStatus(status)
    },
    setEnterpriseAccount(isEnterprise) {
      if (typeof isEnterprise === 'boolean') quickAccess?.setEnterpriseAccount(isEnterprise)
    },
  })
}
