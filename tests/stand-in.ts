/** What the stand-in of a native module is told, and what it has noted. */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Call } from '../native/stand-ins/steering'

export function standInOf<Settings extends object>(folder: string, module: string) {
  const fileOf = (kind: string) => join(folder, `${module}.${kind}`)
  const notes = (kind: string) => {
    const file = fileOf(kind)
    return existsSync(file) ? readFileSync(file) : Buffer.alloc(0)
  }
  return {
    notes,
    /** What isn't named goes back to its default. */
    set(settings: Partial<Settings>) {
      mkdirSync(folder, { recursive: true })
      writeFileSync(fileOf('json'), JSON.stringify(settings))
    },
    /** What the application called, oldest first. */
    calls: (): Call[] =>
      notes('calls')
        .toString()
        .split('\n')
        .filter(Boolean)
        .map(line => JSON.parse(line)),
    forget(...kinds: string[]) {
      for (const kind of kinds) rmSync(fileOf(kind), { force: true })
    },
  }
}
