import { mkdirSync } from 'node:fs'
import { appendFile, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { app } from 'electron'
import { createQueue } from '@/common/queue'

const FOLDERS = ['recorder-logs', 'ta-zu-logs', 'ai-simultaneous-interpretation-logs'] as const
type Folder = (typeof FOLDERS)[number]

const LONGEST_KEPT = 30 * 24 * 3600 * 1000

/** A folder of logs in the user's data; made where it is missing. */
export function logFolder(name: Folder) {
  const folder = join(app.getPath('userData'), name)
  mkdirSync(folder, { recursive: true })
  return folder
}

/** Deletes the logs to which nothing was written for a month. */
export async function removeOldLogs() {
  const removals = FOLDERS.map(async name => {
    const folder = join(app.getPath('userData'), name)
    const files = await readdir(folder)
    await Promise.allSettled(files.map(file => removeIfOld(join(folder, file))))
  })
  await Promise.allSettled(removals)
}

async function removeIfOld(path: string) {
  const { mtimeMs } = await stat(path)
  if (Date.now() - mtimeMs > LONGEST_KEPT) await rm(path)
}

interface LogFileName {
  folder: Folder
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
