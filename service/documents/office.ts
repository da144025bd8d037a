import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'

/** Where each kind of document keeps its texts: the files of its archive, and the element around a text. */
const places = {
  docx: { files: /^word\/(document|header\d*|footer\d*)\.xml$/, element: 'w:t' },
  xlsx: { files: /^xl\/(sharedStrings|worksheets\/sheet\d+)\.xml$/, element: 't' },
  pptx: { files: /^ppt\/slides\/slide\d+\.xml$/, element: 'a:t' },
}

export type OfficeType = keyof typeof places

export const isOffice = (type: string): type is OfficeType => type in places

const entities: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' }
const decode = (text: string) =>
  text.replace(/&(\w+);/g, (entity, name: string) => entities[name] ?? entity)
const encode = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

const elementOf = (name: string) => new RegExp(`(<${name}(?:\\s[^>]*)?>)([^<]+)(</${name}>)`, 'g')

/** The same document with its texts changed; everything else stays as it was. */
export async function changeTexts(
  content: Buffer,
  type: OfficeType,
  change: (text: string) => Promise<string>,
) {
  const { files, element } = places[type]
  const archive = unzipSync(content)
  for (const [name, bytes] of Object.entries(archive)) {
    if (!files.test(name)) continue
    const xml = strFromU8(bytes)
    const texts = new Set([...xml.matchAll(elementOf(element))].map(([, , text = '']) => text))
    const changed = new Map<string, string>()
    for (const text of texts) changed.set(text, encode(await change(decode(text))))
    const written = xml.replace(
      elementOf(element),
      (_, start, text, end) => start + changed.get(text) + end,
    )
    archive[name] = strToU8(written)
  }
  return Buffer.from(zipSync(archive))
}

export function textsOfOffice(content: Buffer, type: OfficeType) {
  const { files, element } = places[type]
  const archive = unzipSync(content, { filter: ({ name }) => files.test(name) })
  return Object.values(archive).flatMap(bytes =>
    [...strFromU8(bytes).matchAll(elementOf(element))].map(([, , text = '']) => decode(text)),
  )
}

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
const SCHEMAS = 'http://schemas.openxmlformats.org'

/** A word document of plain paragraphs. */
export function makeDocx(paragraphs: string[]) {
  const body = paragraphs
    .map(text => `<w:p><w:r><w:t xml:space="preserve">${encode(text)}</w:t></w:r></w:p>`)
    .join('')
  const files = {
    '[Content_Types].xml': `${HEAD}<Types xmlns="${SCHEMAS}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    '_rels/.rels': `${HEAD}<Relationships xmlns="${SCHEMAS}/package/2006/relationships"><Relationship Id="rId1" Type="${SCHEMAS}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `${HEAD}<w:document xmlns:w="${SCHEMAS}/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  }
  const packed = Object.entries(files).map(([name, text]) => [name, strToU8(text)])
  return Buffer.from(zipSync(Object.fromEntries(packed)))
}
