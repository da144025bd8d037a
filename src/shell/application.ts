/** What pages ask about the application and its computer. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from 'electron'
import type { ChannelInfo } from './bridge/contract'
import { serve } from './bridge/serve'
import { openExternal } from './external-links'
import { fetchBinary } from './fetch-binary'
import { machineId } from './machine-id'
import { bringForward, mainWindow } from './windows'

const DEFAULT_CHANNEL: ChannelInfo = { code: 'QZFY0001', name: 'gw' }

/** The folder of files that are installed beside the application. */
export function resourcesFolder() {
  return app.isPackaged ? process.resourcesPath : join(app.getAppPath(), 'resources')
}

export function serveApplication() {
  serve('app', {
    getVersion: () => app.getVersion(),
    // The locale itself is the regional format, which says nothing about the language.
    getSystemLocale: () => app.getPreferredSystemLanguages()[0] ?? app.getSystemLocale(),
    getMachineId: readMachineId,
    getChannelCode: readChannel,
    fetchBinary,
    focusMainWindow: () => bringForward(mainWindow()),
  })
  serve('shell', { openExternal })
}

function readMachineId() {
  try {
    return machineId()
  } catch (error) {
    console.error('[main] getMachineId failed:', error)
    return null
  }
}

/** The distribution channel, which the installer leaves in a file. */
function readChannel(): ChannelInfo {
  const file = join(resourcesFolder(), 'channel.json')
  if (!existsSync(file)) return DEFAULT_CHANNEL
  try {
    const { code, name } = JSON.parse(readFileSync(file, 'utf8'))
    return typeof code === 'string' && typeof name === 'string' ? { code, name } : DEFAULT_CHANNEL
  } catch (error) {
    console.warn('[main] getChannelCode fallback:', error)
    return DEFAULT_CHANNEL
  }
}
