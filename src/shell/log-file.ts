import { mkdirSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import { app } from 'electron'
import { createQueue } from '@/common/queue'

/** A folder of logs in the user's data; made where it is missing. */
export function logFolder(name: string) {
  const folder = join(app.getPath('userData'), name)
  mkdirSync(folder, { recursive: true })
  return folder
}

interface LogFileName {
  folder: string
  prefix: string
  /** Follows the time of the file's beginning. */
  suffix?: string
  extension: string
}

/** A log that begins a file of its own for each session, named after its time. */
export class LogFile {
  readonly path: string
  readonly #inTurn = createQueue()

  constructor({ folder, prefix, suffix, extension }: LogFileName) {
    const time = new Date().toISOString().replaceAll(/[:.]/g, '-')
    const name = [prefix, time, suffix].filter(Boolean).join('-')
    this.path = join(logFolder(folder), `${name}.${extension}`)
  }

  /** Fails when the disk doesn't take it. */
  append(text: string) {
    return this.#inTurn(() => appendFile(this.path, text))
  }
}

const SECRETS = new Set(['token', 'accesskey', 'session'])

/** A request as it may be logged: without what opens the user's account or the service. */
export const withoutSecrets = (request: object): object =>
  JSON.parse(JSON.stringify(request, (key, value) => (SECRETS.has(key) ? undefined : value)))
