/*
 * Takes in documents and answers the calls about them. An upload puts the bytes into the store and
 * a describing entry into the kept list, both under one new `recordId`. The later calls find the
 * entry by that id together with its owner. No call changes an entry after its upload, so the
 * status reported for it is a fixed one.
 */
import { randomUUID } from 'node:crypto'
import type { Endpoints } from '../endpoints'
import { boolean, choice, filledText, texts } from '../fields'
import { ok, Refusal } from '../reply'
import type { Kept, Store } from '../store'
import type { FormFile } from './form'
import { documentLanguages } from './languages'
import { NOT_OFFERED } from './not-offered'
import { countPages } from './page-count'

/**
 * Both the type of `fileType` and the values that an upload accepts come from this list.
 */
export const documentTypes = ['doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'pdf'] as const

/** An uploaded document; its bytes are kept under its `recordId`. */
export interface StoredDocument {
  recordId: string
  owner: string
  title: string
  fileType: (typeof documentTypes)[number]
  fileSize: number
  filePage: number
  createTime: number
}

export const documentsOf = (store: Store): Kept<{ documents: StoredDocument[] }> =>
  store.keep('documents', () => ({ documents: [] }))

/** Uploads are real; translating and converting documents is left to the real service. */
export function registerDocuments({ business, openBusiness, store }: Endpoints) {
  const kept = documentsOf(store)
  const find = (owner: string, recordId: string) => {
    // A record of another owner is answered like one that doesn't exist, with 408011.
    const found = kept.value.documents.find(one => one.recordId === recordId && one.owner === owner)
    if (!found) throw new Refusal('408011', 'The record is gone')
    return found
  }

  openBusiness('/business/v1/doc/langs', () => ok(documentLanguages))

  business('/business/v1/doc/upload', ({ fields, files, owner }) => {
    const file = onlyFile(files)
    const document: StoredDocument = {
      recordId: randomUUID().replaceAll('-', ''),
      owner,
      title: file.name,
      fileType: choice(fields, 'fileType', documentTypes),
      fileSize: file.content.length,
      filePage: countPages(file.content),
      createTime: Date.now(),
    }
    // The bytes go first: if writing them throws, no entry is left that points to a missing file.
    store.writeFile(document.recordId, file.content)
    kept.value.documents.push(document)
    kept.save()
    return ok({ pageCount: document.filePage, recordId: document.recordId })
  })

  business('/business/v1/doc/submit', ({ fields, owner }) => {
    // The values are not used; these calls only check the fields of the request.
    for (const name of ['srcLang', 'targetLang', 'modelType']) filledText(fields, name)
    for (const name of ['img', 'pdfCompare']) boolean(fields, name)
    // The reply itself is ok and lists a failure for each document. One unknown id makes `find`
    // throw, though, and refuses the whole request.
    const refused = texts(fields, 'recordIds').map(id => ({
      recordId: find(owner, id).recordId,
      failedCode: NOT_OFFERED,
      failedReason: 'The local service does not translate documents',
    }))
    return ok(refused)
  })

  business('/business/v1/doc/batchStatus', ({ fields, owner }) => {
    const states = texts(fields, 'recordIds').map(id => [
      find(owner, id).recordId,
      { status: 'pending', progress: '0' },
    ])
    return ok(Object.fromEntries(states))
  })

  business('/business/v1/doc/submitConvert', ({ fields, owner }) => {
    // Looked up first, so that an unknown record gets 408011 and not the general refusal below.
    find(owner, filledText(fields, 'recordId'))
    throw new Refusal(NOT_OFFERED, 'The local service does not convert documents')
  })
}

/**
 * Refuses no file, several files, and a single one that came under another field name than "file".
 */
export function onlyFile(files: FormFile[]) {
  const [file, ...more] = files
  if (!file || more.length > 0 || file.field !== 'file') {
    throw new Refusal('010001', 'One file must come, as "file"')
  }
  return file
}
