import { strFromU8, unzipSync } from 'fflate'
import { HEADER_ROWS } from '../../src/common/term-sheet'
import { decode } from '../documents/office'
import { Refusal } from '../reply'
import type { TermTexts } from './termbases'

type Archive = Record<string, Uint8Array>

/** The terms of a filled template: one a row below its header, the source in column A, the target in B. */
export function readTermRows(content: Buffer): TermTexts[] {
  const archive = open(content)
  const xml = (name: string) => (archive[name] ? strFromU8(archive[name]) : '')
  const sharedTexts = elements(xml('xl/sharedStrings.xml'), 'si').map(({ inner }) => textOf(inner))
  const rows = elements(xml(firstSheet(xml)), 'row')
  return rows.flatMap(({ attributes, inner }, place) => {
    if (Number(attributes.r ?? place + 1) <= HEADER_ROWS) return []
    const cells = new Map(
      elements(inner, 'c').map(({ attributes, inner }, place) => [
        attributes.r?.replace(/\d+/, '') ?? 'AB'[place],
        cellText(attributes.t, inner, sharedTexts),
      ]),
    )
    return { srcText: cells.get('A') ?? '', targetText: cells.get('B') ?? '' }
  })
}

function open(content: Buffer): Archive {
  try {
    return unzipSync(content, { filter: ({ name }) => /^xl\/.*\.(xml|rels)$/.test(name) })
  } catch {
    throw new Refusal('610017', 'The file is no workbook of today')
  }
}

/** The sheet that a program shows first, whatever its file is called. */
function firstSheet(xml: (name: string) => string) {
  const [sheet] = elements(xml('xl/workbook.xml'), 'sheet')
  const relations = elements(xml('xl/_rels/workbook.xml.rels'), 'Relationship')
  const relation = relations.find(({ attributes }) => attributes.Id === sheet?.attributes['r:id'])
  const target = relation?.attributes.Target ?? 'worksheets/sheet1.xml'
  return target.startsWith('/') ? target.slice(1) : `xl/${target}`
}

function cellText(type: string | undefined, inner: string, sharedTexts: string[]) {
  if (type === 'inlineStr') return textOf(inner)
  const value = decode(elements(inner, 'v')[0]?.inner ?? '')
  return type === 's' ? (sharedTexts[Number(value)] ?? '') : escaped(value)
}

/** A text may come in pieces of different looks; what only tells its pronunciation is left out. */
const textOf = (xml: string) =>
  escaped(
    elements(xml.replace(/<rPh[\s>].*?<\/rPh>/gs, ''), 't')
      .map(({ inner }) => decode(inner))
      .join(''),
  )

/** Characters that XML can't hold are written as "_x000D_". */
const escaped = (text: string) =>
  text.replace(/_x([\dA-F]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))

function elements(xml: string, name: string) {
  const element = new RegExp(`<${name}(\\s[^>]*?)?(?:/>|>(.*?)</${name}>)`, 'gs')
  return [...xml.matchAll(element)].map(([, attributes = '', inner = '']) => ({
    attributes: Object.fromEntries(
      [...attributes.matchAll(/([\w:]+)="([^"]*)"/g)].map(([, key, value = '']) => [
        key,
        decode(value),
      ]),
    ) as Partial<Record<string, string>>,
    inner,
  }))
}
