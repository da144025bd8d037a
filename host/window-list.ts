import { EventEmitter } from 'node:events'
import type { HostBrowserWindow } from './browser-window'

/** All windows that exist, oldest first. */
export const windows = new Set<HostBrowserWindow>()

/** What happens to windows, for those who look after the application as a whole. */
export const windowEvents = new EventEmitter<{
  created: [HostBrowserWindow]
  closeCancelled: []
  /** By a key of the application's menu. */
  quitChosen: []
  allClosed: []
}>()

/** Dock and menu bar of macOS, which a window in simple full screen hides for the whole application. */
export const dock = { isHidden: false }
