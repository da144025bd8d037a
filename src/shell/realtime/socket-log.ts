/** The interpretation socket's log: the console, and in development also a file for each recording. */
import { appendFile, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { app } from 'electron'

const TAG = '[RealtimeWsClient]'

let file: string | undefined

/** The folder of the recorder's logs; the capture module writes there too. */
export function recorderLogFolder() {
  const folder = join(app.getPath('userData'), 'recorder-logs')
  mkdirSync(folder, { recursive: true })
  return folder
}

export function createNewLogFile() {
  if (app.isPackaged) return
  const time = new Date().toISOString().replaceAll(/[:.]/g, '-')
  file = join(recorderLogFolder(), `ws-${time}.log`)
}

export function log(level: 'INFO' | 'WARN' | 'ERROR', message: string, data?: object) {
  const write = level === 'ERROR' ? console.error : console.log
  write(TAG, message, data ?? '')
  if (!file) return
  const details = data ? ` ${JSON.stringify(data, null, 2)}` : ''
  const entry = `[${new Date().toISOString()}] [${level}] ${TAG} ${message}${details}\n`
  appendFile(file, entry, () => {})
}
