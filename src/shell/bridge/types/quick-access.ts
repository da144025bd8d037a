/** What the global shortcuts, the tray and the floating ball share. */
import type { SimultaneousStatus } from './realtime'

export type ShortcutAction = 'openClient' | 'openSi' | 'pauseSi' | 'stopSi' | 'screenshotTranslate'

/** Accelerators such as "Control+Alt+S"; an empty text or a missing action means "not set". */
export type Shortcuts = Partial<Record<ShortcutAction, string>>

export interface ShortcutConfig {
  version: number
  shortcuts: Shortcuts
}

export type ShortcutState = 'unset' | 'ok' | 'failed'

export interface ShortcutRegistrationStatus {
  status: Record<ShortcutAction, ShortcutState>
}

/** `ok` is false when the file could not be written or deleted. */
export type ShortcutSaveResult = { ok: true } | { ok: false; error: string }

export interface FloatingBallMenuState {
  shortcuts: Shortcuts
  simultaneousStatus: SimultaneousStatus
  isEnterpriseAccount: boolean
}
