import type { Input } from 'electron'

/** What the shell and the script in each page say to each other, as lists that begin with a kind. */
export type FromPage =
  | ['started', string]
  | ['send', string, unknown[]]
  | ['invoke', number, string, unknown[]]
  | ['key', Input]
  | ['open', string]
  | ['navigate', string]
  | ['drop']
  | ['repainted']
  | ['drag', 'start' | 'move' | 'end' | 'double', number, number]

export type ToPage =
  ['event', string, unknown[]] | ['done', number, unknown] | ['failed', number, string]

/** What the script in a page is told about the process that runs it. */
interface PageProcess {
  platform: string
  arch: string
  argv: string[]
  versions: Record<string, string>
  env: Record<string, string>
}

export interface PageOptions {
  channel: string
  transparent: boolean
  process: PageProcess
}
