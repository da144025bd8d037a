import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { open, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { app } from 'electron'

type Stored = Record<string, unknown>

const files = new Set<JsonFile<unknown>>()

/**
 * A small configuration file in the user's data folder. It is always replaced whole, so it never
 * holds half a record, and one write follows the other.
 */
export class JsonFile<T> {
  #writes: Promise<void> = Promise.resolve()
  /** The text that is on its way to the disk; readers see it already. */
  #unsaved: string | undefined

  /**
   * `parse` makes the record of what the file holds, which may be anything: it gets an empty object
   * when the file is missing or broken, and answers the defaults then.
   */
  constructor(
    readonly name: string,
    readonly parse: (stored: Stored) => T,
  ) {
    files.add(this as JsonFile<unknown>)
  }

  async read() {
    return this.#parse(this.#unsaved ?? (await readFile(this.#path, 'utf8').catch(() => '')))
  }

  readSync() {
    if (this.#unsaved !== undefined) return this.#parse(this.#unsaved)
    try {
      return this.#parse(readFileSync(this.#path, 'utf8'))
    } catch {
      return this.#parse('')
    }
  }

  /** Rejects when the file could not be written; it then holds what it held before. */
  write(record: T) {
    const text = JSON.stringify(record, null, 2)
    this.#unsaved = text
    return this.#enqueue(async () => {
      try {
        await replace(this.#path, text)
      } finally {
        if (this.#unsaved === text) this.#unsaved = undefined
      }
    })
  }

  /** Rejects when an existing file could not be deleted. */
  remove() {
    this.#unsaved = undefined
    return this.#enqueue(() => rm(this.#path, { force: true }))
  }

  /** For the end of the process, which doesn't wait for writes. */
  finish() {
    if (this.#unsaved === undefined) return
    const temporary = `${this.#path}.last`
    writeFileSync(temporary, this.#unsaved)
    renameSync(temporary, this.#path)
  }

  get #path() {
    return join(app.getPath('userData'), this.name)
  }

  #enqueue(step: () => Promise<void>) {
    const done = this.#writes.then(step)
    this.#writes = done.catch(() => {})
    return done
  }

  #parse(text: string) {
    let stored: unknown
    try {
      stored = JSON.parse(text)
    } catch {
      return this.parse({})
    }
    const isRecord = typeof stored === 'object' && stored !== null && !Array.isArray(stored)
    return this.parse(isRecord ? (stored as Stored) : {})
  }
}

async function replace(path: string, text: string) {
  const temporary = `${path}.tmp`
  try {
    const file = await open(temporary, 'w')
    try {
      await file.writeFile(text)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(temporary, path)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}

/** Writes at once what is still on its way. */
export function finishJsonFiles() {
  for (const file of files) {
    try {
      file.finish()
    } catch (error) {
      console.error(`[files] ${file.name} was not saved:`, error)
    }
  }
}
