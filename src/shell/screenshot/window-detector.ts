/** The windows on the screen, as a native module reports them; without it there are none. */
import { type Rectangle, screen } from 'electron'
import type { DetectedWindow, ScreenshotConfig } from '../bridge/contract'
import { loadNativeModule } from '../native-modules'
import { isMac, isWindows } from '../system'

type WindowId = DetectedWindow['id']

/** On Windows all of its areas are in physical pixels, elsewhere in device-independent ones. */
interface WindowDetectionModule {
  getTopLevelWindows(area: Rectangle): DetectedWindow[]
  getChildWindows?(id: WindowId, maxDepth: number): DetectedWindow[]
  checkAccessibilityPermission?(): boolean
}

const MAX_DEPTH = 3

let module: WindowDetectionModule | undefined

function getWindowManager() {
  module ??= loadWindowManager()
  return module
}

function loadWindowManager(): WindowDetectionModule {
  try {
    return loadNativeModule('window-manager')
  } catch (error) {
    console.error('[window-detector] Failed to load native window-manager:', error)
    return { getTopLevelWindows: () => [] }
  }
}

/** The windows that a click on this display can select; the first that contains the point counts. */
export function detectWindows(bounds: Rectangle, config: ScreenshotConfig): DetectedWindow[] {
  if (config.enableWindowDetect !== true) return []
  const windows = getWindowsForDisplay(bounds)
  if (!config.enableChildWindowDetect) return windows
  const children = windows.flatMap(window => getChildWindowsForParent(window.id))
  return isMac ? [...windows, ...children] : children
}

function getWindowsForDisplay(bounds: Rectangle) {
  return attempt('Failed to get windows:', [], () => {
    const area = isWindows ? screen.dipToScreenRect(null, bounds) : bounds
    return getWindowManager().getTopLevelWindows(area).map(convertWindowToDip)
  })
}

function getChildWindowsForParent(parent: WindowId) {
  return attempt('Failed to get child windows:', [], () => {
    const windows = getWindowManager().getChildWindows?.(parent, MAX_DEPTH) ?? []
    return windows.map(convertWindowToDip)
  })
}

export function checkAccessibilityPermission() {
  return attempt(
    'Failed to check accessibility permission:',
    true,
    () => getWindowManager().checkAccessibilityPermission?.() ?? true,
  )
}

const convertWindowToDip = (window: DetectedWindow): DetectedWindow =>
  isWindows ? { ...window, ...screen.screenToDipRect(null, window) } : window

function attempt<T>(failure: string, fallback: T, ask: () => T) {
  try {
    return ask()
  } catch (error) {
    console.error(`[window-detector] ${failure}`, error)
    return fallback
  }
}
