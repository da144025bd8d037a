import { makeDocx, makePptx, makeXlsx } from '../documents/office'
import { makePdf } from '../documents/pdf'
import { Results } from '../documents/results'
import { addressOf } from '../documents/translate'
import { documentsOf, documentTypes } from '../documents/uploads'
import type { Endpoints } from '../endpoints'
import { choice } from '../fields'
import type { LibraryRecord } from './library'
import { linesOf, translated } from './sample-talks'

const LINES_ON_PAGE = 9

function pagesOf(record: LibraryRecord, number: number, isSource: boolean) {
  const { title = '', filePage } = record.content
  return Array.from({ length: Number(filePage) || 1 }, (_, page) => {
    const texts = linesOf(number + page, LINES_ON_PAGE).map(line => translated(line, isSource))
    return [`${title} · ${page + 1}`, ...texts.map(({ srcText }) => srcText)].join('\n\n')
  })
}

const linesIn = (pages: string[]) => pages.flatMap(page => page.split('\n\n'))

async function write(pages: string[], fileType: string) {
  if (fileType === 'pdf') return makePdf(pages)
  if (fileType.startsWith('xls')) return makeXlsx(linesIn(pages))
  if (fileType.startsWith('ppt')) return makePptx(pages.map(page => page.split('\n\n')))
  return makeDocx(linesIn(pages))
}

/** Writes the file of a sample document, as if it had been uploaded. */
export async function keepSource({ store }: Endpoints, record: LibraryRecord, number: number) {
  const { recordId, owner, content } = record
  const fileType = choice(content, 'fileType', documentTypes)
  const kept = documentsOf(store)
  if (kept.value.documents.some(one => one.recordId === recordId && one.owner === owner)) return
  const file = await write(pagesOf(record, number, true), fileType)
  store.writeFile(recordId, file)
  const { title = '', filePage } = content
  const document = { recordId, owner, title, fileType, fileSize: file.length }
  kept.value.documents.push({ ...document, filePage: Number(filePage) })
  kept.save()
}

/** The addresses of a sample document's translation, in every form in which it is offered. */
export async function translationOf(
  endpoints: Endpoints,
  record: LibraryRecord,
  number: number,
): Promise<Record<string, string>> {
  const results = Results.of(endpoints)
  const { recordId, content } = record
  const fileType = `${content.fileType}`
  const pages = pagesOf(record, number, false)
  const name = `${content.title}`.replace(/\.[^.]*$/, '')
  const publish = async (address: string, type: string) =>
    results.publish(`${recordId}-${address}`, `${name}.${type}`, await write(pages, type))
  if (fileType === 'pdf') {
    const pdfUrl = await publish('pdfUrl', 'pdf')
    return {
      pdfUrl,
      wordUrl: await publish('wordUrl', 'docx'),
      srcPreviewUrl: results.publish(recordId, `${content.title}`),
      targetPreviewUrl: pdfUrl,
    }
  }
  const address = addressOf(fileType)
  return { [address]: await publish(address, fileType) }
}
