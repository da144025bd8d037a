/*
 * Opens PDFs, reads their text page by page and writes plain text as new PDFs. Reading is done by
 * pdfjs-dist, writing by pdf-lib with a font and page contents built by hand. For writing, texts
 * are wrapped into lines, the lines cut into pages, and each page drawn as one stream. The
 * wrapping and the font must agree on the widths of characters, or lines run past the margin.
 */
import { createRequire } from 'node:module'
import { dirname, join, sep } from 'node:path'
import { PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib'
import { Refusal } from '../reply'

/**
 * In points, about A4 upright.
 */
const PAGE = { width: 595, height: 842 }
const MARGIN = 50
const FONT_SIZE = 12
const LINE_HEIGHT = 20
/** Widths are reckoned in half characters, which is what Latin letters take. */
const LINE_LENGTH = Math.floor(((PAGE.width - 2 * MARGIN) / FONT_SIZE) * 2)
/**
 * 742 points of height at 20 a line make 37 lines; likewise 495 points of width make 82 half
 * characters.
 */
const LINES = Math.floor((PAGE.height - 2 * MARGIN) / LINE_HEIGHT)

/** The reader of PDFs needs it, and Node has it only since version 22. */
function withResolvers() {
  // The function given to Promise runs at once, so settle is filled before the return.
  let settle = {}
  const promise = new Promise((resolve, reject) => {
    settle = { resolve, reject }
  })
  return { promise, ...settle }
}

// Has to happen before pdfjs-dist is loaded, which is why textOfPdf imports it only when called.
if (!('withResolvers' in Promise)) Object.assign(Promise, { withResolvers })

export async function openPdf(content: Buffer) {
  try {
    return await PDFDocument.load(content)
  } catch {
    throw new Refusal('400011', 'The file is no readable PDF')
  }
}

/** The text of each page. */
export async function textOfPdf(content: Buffer) {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  // The character maps lie in the package's own folder; they are needed to read many Chinese and
  // Japanese fonts. The path must end in a separator, as file names are appended to it.
  const packageFolder = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
  const document = await getDocument({
    data: new Uint8Array(content),
    cMapUrl: join(packageFolder, 'cmaps') + sep,
    cMapPacked: true,
    verbosity: 0,
  }).promise
  const pages: string[] = []
  for (let number = 1; number <= document.numPages; number++) {
    const { items } = await (await document.getPage(number)).getTextContent()
    // Items without str only mark structure and add nothing. Line ends become line breaks, at
    // which callers split the text.
    pages.push(
      items.map(item => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join(''),
    )
  }
  await document.loadingTask.destroy()
  return pages
}

/** A PDF of plain text, with at least a page for each of the texts. */
export async function makePdf(texts: string[]) {
  const pdf = await PDFDocument.create()
  const font = addFont(pdf)
  for (const text of texts) {
    // Each round takes up to 37 lines off the front, so 80 lines fill pages of 37, 37 and 6. An
    // empty text still has one empty line and gets its page.
    const lines = text.split('\n').flatMap(wrap)
    do addPage(pdf, font, lines.splice(0, LINES))
    while (lines.length > 0)
  }
  return Buffer.from(await pdf.save())
}

/** A face that readers bring themselves: it holds Chinese and Latin letters and adds nothing to the file. */
function addFont({ context }: PDFDocument) {
  const name = 'STSong-Light'
  const descriptor = context.register(
    context.obj({
      Type: 'FontDescriptor',
      FontName: name,
      Flags: 6,
      FontBBox: [-25, -254, 1000, 880],
      ItalicAngle: 0,
      Ascent: 880,
      Descent: -120,
      CapHeight: 880,
      StemV: 93,
    }),
  )
  // W gives 95 characters, from number 1 on, a width of 500; all others take the 1000 of DW. These
  // are the one and two halves that wrap counts.
  const characters = context.register(
    context.obj({
      Type: 'Font',
      Subtype: 'CIDFontType0',
      BaseFont: name,
      CIDSystemInfo: {
        Registry: PDFString.of('Adobe'),
        Ordering: PDFString.of('GB1'),
        Supplement: 4,
      },
      FontDescriptor: descriptor,
      DW: 1000,
      W: [1, Array.from({ length: 95 }, () => 500)],
    }),
  )
  return context.register(
    context.obj({
      Type: 'Font',
      Subtype: 'Type0',
      BaseFont: name,
      Encoding: 'UniGB-UTF16-H',
      DescendantFonts: [characters],
    }),
  )
}

function addPage(pdf: PDFDocument, font: ReturnType<typeof addFont>, lines: string[]) {
  const page = pdf.addPage([PAGE.width, PAGE.height])
  page.node.setFontDictionary(PDFName.of('Text'), font)
  // The font's encoding wants UTF-16 with the high byte first, while Node writes the low one
  // first; swapped, "A" is 0041. T* then moves down a line.
  const shown = lines.map(
    line => `<${Buffer.from(line, 'utf16le').swap16().toString('hex')}> Tj T*`,
  )
  // PDF measures from the bottom left corner, so the text starts at a height of 842 - 50 = 792.
  const start = `/Text ${FONT_SIZE} Tf ${LINE_HEIGHT} TL ${MARGIN} ${PAGE.height - MARGIN} Td`
  const { context } = pdf
  page.node.addContentStream(context.register(context.stream(`BT ${start} ${shown.join('\n')} ET`)))
}

function wrap(line: string) {
  const lines = ['']
  let length = 0
  // A run of ASCII up to a space or the end stays together; any other character may be followed by
  // a break. "Hi 你好" gives three pieces of 3, 2 and 2 halves.
  for (const word of line.match(/[\x20-\x7e]+?(?:\s|$)|./gu) ?? []) {
    const size = /^[\x20-\x7e]/.test(word) ? word.length : 2
    if (length + size > LINE_LENGTH) {
      lines.push('')
      length = 0
    }
    lines[lines.length - 1] += word
    length += size
  }
  return lines
}
