import { isWindows } from '../system'

const TAG = '[ScreenshotWsClient]'

/** A Windows console shows Chinese only when it gets the bytes as they are. */
export function wsLog(level: 'info' | 'warn' | 'error', message: string, fields: object) {
  const details = JSON.stringify({ ...fields, timestamp: new Date().toISOString() }, null, 2)
  const text = `${TAG} ${message}\n${details}`
  if (!isWindows) return console[level](text)
  const stream = level === 'error' ? process.stderr : process.stdout
  stream.write(Buffer.from(`${text}\n`, 'utf8'))
}
