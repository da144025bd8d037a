import fs from 'node:fs'
import { join } from 'node:path'
import { app } from 'electron'
import { isRecord } from '@/common/is-record'

type Stored = Record<string, unknown>

/** On Windows a virus scanner may hold a file that has just been written; every window waits meanwhile. */
const PAUSES = [20, 50, 100]

/**
 * A small configuration file in the user's data folder, always replaced whole. It is read and written at
 * once, so that nothing is under way when the process ends.
 */
export class JsonFile<T> {
  /**
   * `parse` makes the record of what the file holds, which may be anything: it gets an empty object
   * when the file is missing or broken, and answers the defaults then.
   */
  constructor(
    readonly name: string,
    readonly parse: (stored: Stored) => T,
    private readonly options: { indented?: boolean } = {},
  ) {}

  read() {
    let stored: unknown
    try {
      stored = JSON.parse(fs.readFileSync(this.#path, 'utf8'))
    } catch {
      return this.parse({})
    }
    return this.parse(isRecord(stored) && !Array.isArray(stored) ? stored : {})
  }

  /** Rejects when the file could not be written; it then holds what it held before. */
  async write(record: T) {
    const temporary = `${this.#path}.tmp`
    const text = JSON.stringify(record, null, this.options.indented === false ? 0 : 2)
    try {
      fs.writeFileSync(temporary, text, { flush: true })
      rename(temporary, this.#path)
    } catch (error) {
      fs.rmSync(temporary, { force: true })
      throw error
    }
  }

  /** Rejects when an existing file could not be deleted. */
  async remove() {
    fs.rmSync(this.#path, { force: true })
  }

  get #path() {
    return join(app.getPath('userData'), this.name)
  }
}

function rename(from: string, to: string, [pause, ...pauses] = PAUSES) {
  try {
    fs.renameSync(from, to)
  } catch (error) {
    if (pause === undefined) throw error
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause)
    rename(from, to, pauses)
  }
}
