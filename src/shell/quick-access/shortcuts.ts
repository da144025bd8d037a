/**
 * The key combinations that reach the application from everywhere. The defaults are the settings
 * dialog's: nothing is registered before the user has saved there.
 */
import { globalShortcut } from 'electron'
import type {
  ShortcutAction,
  ShortcutConfig,
  ShortcutRegistrationStatus,
  ShortcutSaveResult,
  Shortcuts,
} from '../bridge/contract'
import { serve } from '../bridge/serve'
import { JsonFile } from '../json-file'
import { heardByMainPage } from '../main-page'
import { broadcast } from '../windows'
import { invokeAction } from './actions'

/** In the order of registration: of two actions with the same keys the first one gets them. */
export const SHORTCUT_ACTIONS: readonly ShortcutAction[] = [
  'openClient',
  'openSi',
  'pauseSi',
  'stopSi',
  'screenshotTranslate',
]

const file = new JsonFile<ShortcutConfig>('shortcut-config.json', ({ version, shortcuts }) => ({
  version: typeof version === 'number' ? version : 1,
  shortcuts: textsOf(shortcuts),
}))

function textsOf(shortcuts: unknown): Shortcuts {
  const entries = Object.entries(shortcuts ?? {})
  return Object.fromEntries(entries.filter(([, accelerator]) => typeof accelerator === 'string'))
}

export const savedShortcuts = () => file.read().shortcuts

let status = allUnset()
/** What was to be registered last, for when the keyboard is free again. */
let wanted: Shortcuts = {}
let isRecording = false

/** Every key belongs to the settings dialog at the moment. */
export const isRecordingShortcut = () => isRecording

function allUnset() {
  const states = SHORTCUT_ACTIONS.map(action => [action, 'unset'])
  return Object.fromEntries(states) as ShortcutRegistrationStatus['status']
}

export function serveShortcuts() {
  serve('shortcut', {
    getConfig: () => file.read(),
    async saveConfig(config) {
      const result = await settle(file.write(config), 'Failed to save shortcut config:')
      reregister(config.shortcuts)
      return result
    },
    /** The registered combinations keep working until the next save or start. */
    resetConfig: () => settle(file.remove(), 'Failed to delete shortcut config:'),
    getRegistrationStatus: () => ({ status }),
    setRecording,
    onOpenSi: heardByMainPage('shortcut.onOpenSi'),
  })
}

async function settle(change: Promise<void>, failure: string): Promise<ShortcutSaveResult> {
  try {
    await change
    return { ok: true }
  } catch (error) {
    console.error(failure, error)
    return { ok: false, error: String(error) }
  }
}

export const registerSavedShortcuts = () => reregister(savedShortcuts())

function setRecording(isNowRecording: boolean) {
  if (isNowRecording === isRecording) return
  isRecording = isNowRecording
  if (isRecording) globalShortcut.unregisterAll()
  else reregister(wanted)
}

/** Replaces every registration, and tells all windows what came of it. */
function reregister(shortcuts: Shortcuts = {}) {
  wanted = shortcuts
  unregisterShortcuts()
  const taken = new Set<string>()
  for (const action of SHORTCUT_ACTIONS) {
    const accelerator = shortcuts[action]
    if (!accelerator) continue
    const isRegistered = !taken.has(accelerator) && register(action, accelerator)
    status[action] = isRegistered ? 'ok' : 'failed'
    if (isRegistered) taken.add(accelerator)
  }
  // Whoever types a combination learns at once whether it is free, but the keyboard stays theirs.
  if (isRecording) globalShortcut.unregisterAll()
  broadcast('shortcut.onRegistrationResult', { status })
}

function register(action: ShortcutAction, accelerator: string) {
  try {
    return globalShortcut.register(accelerator, () => invokeAction(action))
  } catch (error) {
    console.error(`[shortcut] register ${action}=${accelerator} threw:`, error)
    return false
  }
}

export function unregisterShortcuts() {
  globalShortcut.unregisterAll()
  status = allUnset()
}
