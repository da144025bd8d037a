/** The log of the instant answers, one JSON record a line. It never holds what was said or answered. */
import { messageOf } from '@/common/error-message'
import { LogFile } from '../log-file'

let file: LogFile | undefined

function openLog(sessionId?: string) {
  const suffix = sessionId?.replaceAll(/[^\w-]/g, '_')
  file = new LogFile({ folder: 'ta-zu-logs', prefix: 'ta-zu', suffix, extension: 'jsonl' })
  console.log('[Tazu] diagnostic log:', file.path)
  return file
}

/** Begins a file of its own for a session. */
export function startTazuLog(sessionId: string) {
  try {
    tazuLog('session_log_started', { sessionId, filePath: openLog(sessionId).path })
  } catch (error) {
    logFailure(error)
  }
}

/** Never fails towards the caller. */
export function tazuLog(event: string, details: object = {}) {
  try {
    const entry = JSON.stringify({ timestamp: new Date().toISOString(), event, ...details })
    ;(file ?? openLog()).append(`${entry}\n`).catch(logFailure)
  } catch (error) {
    logFailure(error)
  }
}

export const getTazuLogPath = () => (file ?? openLog()).path

const logFailure = (error: unknown) =>
  console.error('[Tazu] failed to write diagnostic log:', messageOf(error))
