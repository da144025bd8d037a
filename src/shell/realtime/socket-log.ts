/** The interpretation socket's log: the console, and in development also a file for each recording. */
import { app } from 'electron'
import { LogFile } from '../log-file'

const TAG = '[RealtimeWsClient]'

let file: LogFile | undefined

export function createNewLogFile() {
  if (!app.isPackaged)
    file = new LogFile({ folder: 'recorder-logs', prefix: 'ws', extension: 'log' })
}

/** Never fails: a reply may be nested too deeply to be written down. */
export function log(level: 'INFO' | 'ERROR', message: string, data?: object) {
  const write = level === 'ERROR' ? console.error : console.log
  write(TAG, message, data ?? '')
  try {
    const details = data ? ` ${JSON.stringify(data, null, 2)}` : ''
    const entry = `[${new Date().toISOString()}] [${level}] ${TAG} ${message}${details}\n`
    file?.append(entry).catch(() => {})
  } catch {}
}
