import { randomUUID } from 'node:crypto'
import type { FormFile } from '../business/form'
import type { Endpoints } from '../endpoints'
import { choice } from '../fields'
import { GONE, ok, Refusal } from '../reply'
import type { Kept, Store } from '../store'
import { countPages } from './page-count'
import { openPdf } from './pdf'

export const documentTypes = ['doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'pdf'] as const

/** An uploaded document; its bytes are kept under its `recordId`. */
export interface StoredDocument {
  recordId: string
  owner: string
  title: string
  fileType: (typeof documentTypes)[number]
  fileSize: number
  filePage: number
}

export const documentsOf = (store: Store): Kept<{ documents: StoredDocument[] }> =>
  store.keep('documents', () => ({ documents: [] }))

export function findDocument(store: Store, owner: string, recordId: string) {
  const { documents } = documentsOf(store).value
  const found = documents.find(one => one.recordId === recordId && one.owner === owner)
  if (!found) throw new Refusal(GONE, 'The record is gone')
  return found
}

export async function keepUpload(
  store: Store,
  owner: string,
  file: FormFile,
  fileType: StoredDocument['fileType'],
) {
  const isPdf = fileType === 'pdf'
  const document: StoredDocument = {
    recordId: randomUUID().replaceAll('-', ''),
    owner,
    title: file.name,
    fileType,
    fileSize: file.content.length,
    filePage: isPdf ? (await openPdf(file.content)).getPageCount() : countPages(file.content),
  }
  store.writeFile(document.recordId, file.content)
  const kept = documentsOf(store)
  kept.value.documents.push(document)
  kept.save()
  return document
}

export function registerUploads({ business, store }: Endpoints) {
  business('/business/v1/doc/upload', async ({ fields, files, owner }) => {
    const type = choice(fields, 'fileType', documentTypes)
    const { filePage, recordId } = await keepUpload(store, owner, onlyFile(files), type)
    return ok({ pageCount: filePage, recordId })
  })
}

export function onlyFile(files: FormFile[]) {
  const [file, ...more] = files
  if (!file || more.length > 0 || file.field !== 'file') {
    throw new Refusal('010001', 'One file must come, as "file"')
  }
  return file
}
