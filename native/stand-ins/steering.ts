/**
 * How tests steer a stand-in and see what was asked of it: a folder, named in APP_STAND_INS, holds a
 * file of settings for each module and takes its notes. Without the folder the defaults hold.
 */
import { appendFileSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const folder = process.env.APP_STAND_INS
if (folder) mkdirSync(folder, { recursive: true })

export interface Call {
  operation: string
  args: unknown[]
}

export class Steering<Settings extends object> {
  constructor(
    private readonly module: string,
    private readonly defaults: Settings,
  ) {}

  /** As they stand now. */
  get settings(): Settings {
    if (!folder) return this.defaults
    try {
      const set = JSON.parse(readFileSync(join(folder, `${this.module}.json`), 'utf8'))
      return { ...this.defaults, ...set }
    } catch {
      return this.defaults
    }
  }

  noteCall(operation: string, args: unknown[]) {
    // Callbacks leave a gap in the list, which JSON writes as null.
    this.note('calls', `${JSON.stringify({ operation, args } satisfies Call)}\n`)
  }

  note(kind: string, content: string | Uint8Array) {
    if (folder) appendFileSync(join(folder, `${this.module}.${kind}`), content)
  }
}
