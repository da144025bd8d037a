/** The quick way into the application: the tray menu on macOS, the floating ball on Windows. */
import type { AppLanguage, SimultaneousStatus } from './bridge/contract'
import { serve } from './bridge/serve'
import { isMac, system } from './system'

export interface QuickAccess {
  name: 'Tray' | 'Floating ball'
  start(): void
  setLanguage(language: AppLanguage): void
  setSimultaneousStatus(status: SimultaneousStatus): void
  setEnterpriseAccount(isEnterprise: boolean): void
  destroy(): void
}

/** By the system that offers it. */
const entries: Partial<Record<string, QuickAccess>> = {}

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

/** Passes on what only the main window's page knows. */
export function serveQuickAccess() {
  serve('tray', {
    setSimultaneousStatus(status) {
      console.log('[main] Simultaneous status changed:', status)
      quickAccess?.setSimultaneousStatus(status)
    },
    setEnterpriseAccount(isEnterprise) {
      if (typeof isEnterprise === 'boolean') quickAccess?.setEnterpriseAccount(isEnterprise)
    },
  })
}
