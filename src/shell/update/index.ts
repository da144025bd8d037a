import type { BrowserWindow } from 'electron'
import { DownloadManager } from './download-manager'

let manager: DownloadManager | undefined

/** Every main window begins anew; what an earlier one was downloading ends with it. */
export function startUpdates(window: BrowserWindow) {
  endUpdates()
  manager = new DownloadManager(window)
  manager.registerIPC()
}

export const endUpdates = () => manager?.cleanup()
