import fs from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { app } from 'electron'
import { isRecord } from '@/common/is-record'
import { createQueue } from '@/common/queue'
import { PAUSES, tryRename, writeWhole } from './whole-file'

type Stored = Record<string, unknown>

const files = new Set<JsonFile<unknown>>()

/**
 * A small configuration file in the user's data folder. It is always replaced whole, so it never
 * holds half a record, and one write follows the other.
 */
export class JsonFile<T> {
  readonly #inTurn = createQueue()
  /** What is on its way to the disk, where no text is the end of the file; readers see it already. */
  #pending: { text?: string } | undefined
  /** The process ends: what is still under way must not follow the last text. */
  #finished = false

  /**
   * `parse` makes the record of what the file holds, which may be anything: it gets an empty object
   * when the file is missing or broken, and answers the defaults then.
   */
  constructor(
    readonly name: string,
    readonly parse: (stored: Stored) => T,
    private readonly options: { indented?: boolean } = {},
  ) {
    files.add(this as JsonFile<unknown>)
  }

  async read() {
    if (this.#pending) return this.#parse(this.#pending.text)
    return this.#parse(await readFile(this.#path, 'utf8').catch(() => ''))
  }

  readSync() {
    if (this.#pending) return this.#parse(this.#pending.text)
    try {
      return this.#parse(fs.readFileSync(this.#path, 'utf8'))
    } catch {
      return this.#parse('')
    }
  }

  /** Rejects when the file could not be written; it then holds what it held before. */
  write(record: T) {
    return this.#become({
      text: JSON.stringify(record, null, this.options.indented === false ? 0 : 2),
    })
  }

  /** Rejects when an existing file could not be deleted. */
  remove() {
    return this.#become({})
  }

  /** For the end of the process, which doesn't wait for writes. */
  finish() {
    this.#finished = true
    if (!this.#pending) return
    const { text } = this.#pending
    if (text === undefined) return fs.rmSync(this.#path, { force: true })
    const temporary = `${this.#path}.last`
    try {
      fs.writeFileSync(temporary, text)
      for (const pause of PAUSES) {
        if (tryRename(temporary, this.#path)) return
        Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause)
      }
      fs.renameSync(temporary, this.#path)
    } catch (error) {
      fs.rmSync(temporary, { force: true })
      throw error
    }
  }

  get #path() {
    return join(app.getPath('userData'), this.name)
  }

  #become(next: { text?: string }) {
    this.#pending = next
    return this.#inTurn(async () => {
      try {
        if (this.#finished) return
        if (next.text === undefined) await rm(this.#path, { force: true })
        else await writeWhole(this.#path, next.text, () => !this.#finished)
      } finally {
        if (this.#pending === next) this.#pending = undefined
      }
    })
  }

  #parse(text = '') {
    let stored: unknown
    try {
      stored = JSON.parse(text)
    } catch {
      return this.parse({})
    }
    return this.parse(isRecord(stored) && !Array.isArray(stored) ? stored : {})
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
