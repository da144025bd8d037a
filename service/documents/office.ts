/*
 * Reads, changes and writes Office documents, which are zip archives of XML. Changing and reading
 * texts share the table of places and the pattern of elementOf; a text is decoded on its way out
 * of the XML and encoded on its way back. New documents and slides are put together as strings of
 * XML and go through pack, which adds the files that tell a reader what the archive holds.
 * Workbooks are left to a library.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import writeExcelFile from 'write-excel-file/node'

/** Where each kind of document keeps its texts: the files of its archive, and the element around a text. */
const places = {
  docx: { files: /^word\/(document|header\d*|footer\d*)\.xml$/, element: 'w:t' },
  xlsx: { files: /^xl\/(sharedStrings|worksheets\/sheet\d+)\.xml$/, element: 't' },
  pptx: { files: /^ppt\/slides\/slide\d+\.xml$/, element: 'a:t' },
}

export type OfficeType = keyof typeof places

export const isOffice = (type: string): type is OfficeType => type in places

const entities: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' }
export const decode = (text: string) =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (entity, decimal, hexadecimal, name) => {
    // A name outside the table, such as &nbsp;, stays as it is written.
    if (name) return entities[name] ?? entity
    return String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16))
  })
/**
 * The ampersand has to go first: later it would catch the ones just written and turn &lt; into
 * &amp;lt;. Quotes may stay, as the result is put between tags and not into attributes.
 */
const encode = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/**
 * The three groups are the opening tag, the text and the closing tag. Attributes must follow a
 * space, so that w:t does not match w:tab or w:tbl. Empty elements are passed over.
 */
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
    // A text that occurs several times is changed once. All changes are made ahead of the
    // replacing, because the function given to replace cannot wait for a promise.
    const texts = new Set([...xml.matchAll(elementOf(element))].map(([, , text = '']) => text))
    const changed = new Map<string, string>()
    for (const text of texts) changed.set(text, encode(await change(decode(text))))
    // The keys are the texts as the XML has them, still encoded, so each match finds its change. A
    // function is used because in a replacement string a $ in the text would have a meaning of its
    // own.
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
  // Only the files that hold texts are unpacked. Their order is that of the archive, which need
  // not be the order of slides or sheets.
  const archive = unzipSync(content, { filter: ({ name }) => files.test(name) })
  return Object.values(archive).flatMap(bytes =>
    [...strFromU8(bytes).matchAll(elementOf(element))].map(([, , text = '']) => decode(text)),
  )
}

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
const SCHEMAS = 'http://schemas.openxmlformats.org'

const TYPES = `${SCHEMAS}/package/2006/content-types`
const RELATIONS = `${SCHEMAS}/package/2006/relationships`
const OFFICE = `${SCHEMAS}/officeDocument/2006/relationships`

interface Part {
  name: string
  /** What the part is, as content types call it. */
  type: string
  xml: string
}

/** An archive whose first part is the document itself. */
function pack(parts: Part[]) {
  // The relationship in _rels/.rels points to the first part, and a reader starts from there;
  // callers must put the main part in front.
  const [main] = parts
  // Part names begin with a slash here, but not as entries of the archive.
  const overrides = parts.map(
    ({ name, type }) =>
      `<Override PartName="/${name}" ContentType="application/vnd.openxmlformats-officedocument.${type}+xml"/>`,
  )
  const files = {
    '[Content_Types].xml': `<Types xmlns="${TYPES}"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${overrides.join('')}</Types>`,
    '_rels/.rels': `<Relationships xmlns="${RELATIONS}"><Relationship Id="rId1" Type="${OFFICE}/officeDocument" Target="${main?.name}"/></Relationships>`,
    ...Object.fromEntries(parts.map(({ name, xml }) => [name, xml])),
  }
  // The XML declaration is added here for every file, so parts must come without one.
  const packed = Object.entries(files).map(([name, xml]) => [name, strToU8(HEAD + xml)])
  return Buffer.from(zipSync(Object.fromEntries(packed)))
}

/** A word document of plain paragraphs. */
export function makeDocx(paragraphs: string[]) {
  // Without xml:space a word processor may drop spaces at either end of a text.
  const body = paragraphs
    .map(text => `<w:p><w:r><w:t xml:space="preserve">${encode(text)}</w:t></w:r></w:p>`)
    .join('')
  const xml = `<w:document xmlns:w="${SCHEMAS}/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`
  return pack([{ name: 'word/document.xml', type: 'wordprocessingml.document.main', xml }])
}

/** A workbook with one column of texts. */
export const makeXlsx = (texts: string[]) =>
  writeExcelFile(texts.map(value => [{ value, type: String }])).toBuffer()

/** Slides with their texts alone: enough to translate and to look at, not to present. */
export function makePptx(slides: string[][]) {
  const schemas = `xmlns:a="${SCHEMAS}/drawingml/2006/main" xmlns:p="${SCHEMAS}/presentationml/2006/main"`
  // Slides count from 1, and their names fit the pattern in places, so that changeTexts and
  // textsOfOffice find the texts again.
  const parts = slides.map((texts, place) => {
    const lines = texts.map(text => `<a:p><a:r><a:t>${encode(text)}</a:t></a:r></a:p>`).join('')
    return {
      name: `ppt/slides/slide${place + 1}.xml`,
      type: 'presentationml.slide',
      xml: `<p:sld ${schemas}><p:cSld><p:spTree><p:sp><p:txBody>${lines}</p:txBody></p:sp></p:spTree></p:cSld></p:sld>`,
    }
  })
  const show = `<p:presentation ${schemas}/>`
  const main = { name: 'ppt/presentation.xml', type: 'presentationml.presentation.main', xml: show }
  return pack([main, ...parts])
}
