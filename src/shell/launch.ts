/**
 * What a development run chooses by environment variables: the system to simulate (APP_SYSTEM) and
 * where the local service listens (APP_SERVICE). Loaded first, since the settings of the build read
 * the latter when they load.
 */
import { app } from 'electron'
import type { LaunchSettings } from './bridge/launch-settings'

export const launch: LaunchSettings = app.isPackaged
  ? {}
  : { system: process.env.APP_SYSTEM ?? standIn(), service: process.env.APP_SERVICE }

if (launch.service) Object.assign(globalThis, { localServiceHost: launch.service })

/** There is no version for Linux: a development run there acts as on Windows. */
function standIn() {
  return process.platform === 'linux' ? 'win32' : undefined
}
