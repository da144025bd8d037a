import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** A piece of state that lives in memory and, when the service has a data folder, in a JSON file. */
export interface Kept<T> {
  readonly value: T
  /** Call after changing `value`. */
  save(): void
}

/** The service's state. Without a folder everything is gone when the service ends. */
export class Store {
  constructor(private readonly folder?: string) {
    if (folder) mkdirSync(folder, { recursive: true })
  }

  private readonly kept = new Map<string, Kept<object>>()

  /** `initial` is what a fresh service begins with. Who keeps the same name shares the same state. */
  keep<T extends object>(name: string, initial: () => T): Kept<T> {
    const known = this.kept.get(name) ?? this.open(name, initial)
    this.kept.set(name, known)
    return known as Kept<T>
  }

  private open<T extends object>(name: string, initial: () => T): Kept<T> {
    const path = this.folder && join(this.folder, `${name}.json`)
    const value = (path && readJson<T>(path)) || initial()
    return {
      value,
      save: () => path && writeWhole(path, JSON.stringify(value, null, 2)),
    }
  }

  private readonly bytes = new Map<string, Buffer>()

  /** Keeps a file's bytes under a name that the caller has made (an id, never a client's text). */
  writeFile(name: string, content: Buffer) {
    if (!this.folder) return void this.bytes.set(name, content)
    mkdirSync(join(this.folder, 'files'), { recursive: true })
    writeWhole(join(this.folder, 'files', name), content)
  }

  readFile(name: string): Buffer | undefined {
    if (!this.folder) return this.bytes.get(name)
    try {
      return readFileSync(join(this.folder, 'files', name))
    } catch {
      return undefined
    }
  }
}

function readJson<T>(path: string): T | undefined {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw new Error(`${path} can't be read; delete it to begin anew`, { cause: error })
  }
}

function writeWhole(path: string, content: string | Buffer) {
  writeFileSync(`${path}.part`, content)
  renameSync(`${path}.part`, path)
}
