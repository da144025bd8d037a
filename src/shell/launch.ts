/**
 * What a development run chooses by environment variables: the system to simulate (APP_SYSTEM), where
 * the local service listens (APP_SERVICE), and folders in place of the user's own (APP_USER_DATA,
 * APP_DOWNLOADS). Loaded first, since the settings of the build read the service when they load.
 */
import { mkdirSync } from 'node:fs'
import { app } from 'electron'
import type { LaunchSettings } from './bridge/launch-settings'

export const launch: LaunchSettings = app.isPackaged
  ? {}
  : { system: process.env.APP_SYSTEM ?? standIn(), service: process.env.APP_SERVICE }

if (launch.service) Object.assign(globalThis, { localServiceHost: launch.service })

if (!app.isPackaged) {
  useFolder('userData', process.env.APP_USER_DATA)
  useFolder('downloads', process.env.APP_DOWNLOADS)
  // Whoever started the application ends it, or has gone and the local service with it.
  process.once('disconnect', () => {
    app.quit()
    // A live task would keep it open with a question.
    setTimeout(() => app.exit(), 5000)
  })
}

function useFolder(name: 'userData' | 'downloads', folder: string | undefined) {
  if (!folder) return
  mkdirSync(folder, { recursive: true })
  app.setPath(name, folder)
}

/** There is no version for Linux: a development run there acts as on Windows. */
function standIn() {
  return process.platform === 'linux' ? 'win32' : undefined
}
