import type { EventEmitter } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type * as FontEditor from 'fonteditor-core'
import { readPackageFile } from '../dictionary/packages'

const require = createRequire(import.meta.url)
const STYLESHEET = 'misans/lib/Normal/MiSans-Regular.min.css'

export interface Glyph {
  /** In units of which `UNITS` make a line's height. */
  advance: number
  contours: { x: number; y: number; onCurve?: boolean }[][]
}

type Glyphs = Map<number, Glyph>

export const UNITS = 1000

interface Part {
  file: string
  ranges: [first: number, last: number][]
  glyphs?: Promise<Glyphs>
}

let parts: Promise<Part[]> | undefined

/** The font comes in parts, each with some hundred characters; only those in use are read. */
export async function glyphOf(character: string): Promise<Glyph | undefined> {
  const code = character.codePointAt(0)!
  parts ??= listParts()
  const part = (await parts).find(({ ranges }) =>
    ranges.some(([first, last]) => code >= first && code <= last),
  )
  if (!part) return undefined
  part.glyphs ??= readPart(part.file)
  return (await part.glyphs).get(code)
}

async function listParts() {
  const rules = await readPackageFile(STYLESHEET)
  return [...rules.matchAll(/url\('([^']+)'\)[^}]*unicode-range:([^;}]+)/g)].map(
    ([, file, ranges]): Part => ({
      file: file!,
      ranges: ranges!.split(',').map(range => {
        const [first = '', last = first] = range.trim().slice(2).split('-')
        return [Number.parseInt(first, 16), Number.parseInt(last, 16)]
      }),
    }),
  )
}

let reader: Promise<typeof FontEditor> | undefined

async function startReader() {
  // Loaded where it lies, since it looks for its own files there.
  const editor = require('fonteditor-core') as typeof FontEditor
  await editor.woff2.init()
  // It would end the process at any error, whoever made it.
  const events: EventEmitter = process
  for (const event of ['uncaughtException', 'unhandledRejection']) {
    const added = events.listeners(event).at(-1) as (() => void) | undefined
    if (added) events.off(event, added)
  }
  return editor
}

async function readPart(file: string): Promise<Glyphs> {
  reader ??= startReader()
  const { Font } = await reader
  const bytes = await readFile(require.resolve(STYLESHEET).replace(/[^/\\]+$/, file))
  const { cmap, glyf } = Font.create(bytes, { type: 'woff2', compound2simple: true }).get()
  return new Map(
    Object.entries(cmap).map(([code, index]) => {
      const { advanceWidth, contours = [] } = glyf[Number(index)]!
      return [Number(code), { advance: advanceWidth, contours }]
    }),
  )
}
