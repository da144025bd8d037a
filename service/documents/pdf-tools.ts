/*
 * Takes in PDFs and turns them into a Word document, one merged PDF or a zip of pieces. An upload
 * is kept first; a later submission names kept files, has them checked and stores a task, which a
 * timer carries out. Clients follow the task in the list and fetch the address of the result from
 * its details. The process type picks the page limit, the check, the work and the type of the
 * result. Tasks are changed in place within the kept value, so each change needs a save after it.
 */
import { randomUUID } from 'node:crypto'
import { PDFDocument } from '@cantoo/pdf-lib'
import { zipSync } from 'fflate'
import type { Clock } from '../clock'
import type { Endpoints } from '../endpoints'
import {
  choice,
  type Fields,
  filledText,
  isRecord,
  list,
  number,
  optionalText,
  texts,
} from '../fields'
import { paged } from '../paged'
import { GONE, INVALID, ok, Refusal } from '../reply'
import { makeDocx } from './office'
import { openPdf, textOfPdf } from './pdf'
import type { Results } from './results'
import { documentTypes, findDocument, keepUpload, onlyFile, type StoredDocument } from './uploads'

const processTypes = ['DOCUMENT_CONVERT', 'DOCUMENT_MERGE', 'DOCUMENT_SPLIT'] as const
type ProcessType = (typeof processTypes)[number]

/**
 * Compared with each file alone as it is uploaded, not with the sum of the files in a merge.
 */
const MOST_PAGES = { DOCUMENT_CONVERT: 200, DOCUMENT_MERGE: 1000, DOCUMENT_SPLIT: 1000 }
/**
 * Milliseconds on the clock between the start of a task and its work.
 */
const DURATION = 4000

interface Task {
  recordId: string
  owner: string
  title: string
  fileType: string
  processType: ProcessType
  status: 'pending' | 'running' | 'success' | 'failed'
  progress: number
  pageCount: number
  fileSize: number
  fileAmount: number
  createTime: number
  fileUrl?: string
  /** What was asked for, to do it again. */
  files: Fields[]
}

interface Result {
  content: Buffer
  pageCount: number
}

/** Converts, merges and splits PDFs. */
export function registerPdfTools(
  { business, store, log }: Endpoints,
  clock: Clock,
  results: Results,
) {
  const kept = store.keep('pdf-tasks', () => ({ tasks: [] as Task[] }))

  // Newest first. The filter makes a new array, so reversing it leaves the stored order alone.
  const tasksOf = (owner: string) => kept.value.tasks.filter(task => task.owner === owner).reverse()
  // Looks among the owner's tasks only, so the id of somebody else's task is answered like an
  // unknown one. What it returns is the stored object itself, and changes to it reach the store
  // with the next save.
  function findTask(owner: string, fields: Fields) {
    const recordId = filledText(fields, 'recordId')
    const task = tasksOf(owner).find(one => one.recordId === recordId)
    if (!task) throw new Refusal(GONE, 'The record is gone')
    return task
  }
  const documentOf = (owner: string, file: Fields) =>
    findDocument(store, owner, filledText(file, 'fileId'))

  business('/business/v1/doc/convert/upload', async ({ fields, files, owner }) => {
    choice(fields, 'fileType', documentTypes)
    const processType = choice(fields, 'processType', processTypes)
    const file = onlyFile(files)
    // This comes before keepUpload, so a file that is unreadable or too long is refused without
    // being kept.
    if ((await openPdf(file.content)).getPageCount() > MOST_PAGES[processType]) {
      throw new Refusal('400010', 'The PDF has too many pages')
    }
    const { recordId, filePage } = await keepUpload(store, owner, file, 'pdf')
    return ok({ fileId: recordId, pageCount: filePage })
  })

  // Registers one endpoint for each process; read brings its fields into a list of files. Looking
  // up the documents and checking their options come before the task is made, so a refused request
  // leaves nothing behind.
  const submit = (path: string, processType: ProcessType, read: (fields: Fields) => Fields[]) =>
    business(`/business/v1/doc/${path}`, ({ fields, owner }) => {
      const files = read(fields)
      const documents = files.map(file => documentOf(owner, file))
      for (const file of files) checks[processType](file)
      const [first] = documents
      if (!first) throw new Refusal(INVALID, 'No file was named')
      // Page count and size begin as sums over the sources, so files of 3 and 5 pages show 8. On
      // success finish puts those of the result in their place. The title is that of the first
      // file.
      const task: Task = {
        recordId: randomUUID().replaceAll('-', ''),
        owner,
        title: first.title.replace(/\.pdf$/i, ''),
        fileType: { DOCUMENT_CONVERT: 'docx', DOCUMENT_MERGE: 'pdf', DOCUMENT_SPLIT: 'zip' }[
          processType
        ],
        processType,
        status: 'pending',
        progress: 0,
        pageCount: documents.reduce((sum, { filePage }) => sum + filePage, 0),
        fileSize: documents.reduce((sum, { fileSize }) => sum + fileSize, 0),
        fileAmount: files.length,
        createTime: clock.now(),
        files,
      }
      kept.value.tasks.push(task)
      // Saves as well, which covers the task just added.
      begin(task)
      return ok()
    })

  submit('convert/submit', 'DOCUMENT_CONVERT', fields => [{ fileId: filledText(fields, 'fileId') }])
  // An entry that is no object becomes an empty one, so that it is treated as a file with its
  // fields missing.
  const readFiles = (fields: Fields) =>
    list(fields, 'files').map(file => (isRecord(file) ? file : {}))
  submit('merge/submit', 'DOCUMENT_MERGE', readFiles)
  submit('split/submit', 'DOCUMENT_SPLIT', readFiles)

  // Serves new tasks, retries and tasks cut off by a stop. The status is saved before the timer is
  // set: timers do not outlive the process, and the saved status is what lets the task be taken up
  // again.
  function begin(task: Task) {
    task.status = 'running'
    kept.save()
    clock.after(DURATION, () => finish(task))
  }

  async function finish(task: Task) {
    try {
      // Documents are looked up anew, since time has passed since the submission. Being inside the
      // try, an error here ends in a failed task, which can be retried.
      const parts = task.files.map(file => ({ file, document: documentOf(task.owner, file) }))
      const { content, pageCount } = await work[task.processType](parts, id => store.readFile(id)!)
      const name = `${task.title}.${task.fileType}`
      // The id of the task is the key of the file, so the result can be found under the same key
      // after a retry.
      const fileUrl = results.publish(task.recordId, name, content)
      Object.assign(task, { status: 'success', fileUrl, pageCount, fileSize: content.length })
    } catch (error) {
      log(`A PDF task failed: ${error}`)
      task.status = 'failed'
    }
    // Stands after the try, so that success and failure are both saved.
    kept.save()
  }

  business('/business/v1/doc/convert/list', ({ fields, owner }) => {
    // The list leaves out the owner, the request and the address of the result; the address is
    // given by the details alone.
    const tasks = tasksOf(owner).map(({ owner, files, fileUrl, ...task }) => task)
    return paged(tasks, fields)
  })

  business('/business/v1/doc/convert/detail', ({ fields, owner }) => {
    // There is no address until the task has succeeded.
    const { fileUrl } = findTask(owner, fields)
    return ok({ fileUrl })
  })

  business('/business/v1/doc/convert/delete', ({ fields, owner }) => {
    const task = findTask(owner, fields)
    // Comparing objects is enough, as findTask hands out the stored one.
    kept.value.tasks = kept.value.tasks.filter(one => one !== task)
    kept.save()
    return ok()
  })

  business('/business/v1/doc/convert/retry', ({ fields, owner }) => {
    const task = findTask(owner, fields)
    // Only a failed task may begin again; it uses the files and options stored with it.
    if (task.status !== 'failed') throw new Refusal('101003', 'The task is under way')
    begin(task)
    return ok()
  })

  // Takes up the tasks that were running when the service stopped, with their full duration.
  for (const task of kept.value.tasks) if (task.status === 'running') begin(task)
}

type Part = { file: Fields; document: StoredDocument }
type Read = (id: string) => Buffer

/**
 * Accepts "3" and "3-7", but not "3-", "-7" or spaces.
 */
const rangeText = /^(\d+)(?:-(\d+))?$/

/**
 * These run at submission, so that a wrong option is refused at once instead of failing the task
 * later. They only check: the work reads the values from the file's fields again.
 */
const checks: Record<ProcessType, (file: Fields) => void> = {
  DOCUMENT_CONVERT() {},
  DOCUMENT_MERGE(file) {
    for (const name of ['startPage', 'endPage', 'sort']) number(file, name)
  },
  DOCUMENT_SPLIT(file) {
    const mode = choice(file, 'splitMode', ['PAGE_MAX', 'PAGE_RANGE'])
    optionalText(file, 'outputRange')
    // The greatest page count matters to this mode alone, and the ranges below to the other.
    if (mode === 'PAGE_MAX') return void number(file, 'maxPageCount')
    for (const range of texts(file, 'ranges')) {
      if (!rangeText.test(range)) throw new Refusal(INVALID, `"${range}" is no range of pages`)
    }
  },
}

const work: Record<ProcessType, (parts: Part[], read: Read) => Promise<Result>> = {
  async DOCUMENT_CONVERT([part], read) {
    const pages = await textOfPdf(read(part!.document.recordId))
    // Each line of text becomes a paragraph; where a page ended is not marked.
    return { content: makeDocx(pages.flatMap(page => page.split('\n'))), pageCount: pages.length }
  },

  async DOCUMENT_MERGE(parts, read) {
    const merged = await PDFDocument.create()
    // Sorts a copy and leaves the parts as they came. Files with equal sort numbers keep the order
    // of the request.
    const inOrder = parts.toSorted((a, b) => Number(a.file.sort) - Number(b.file.sort))
    for (const { file, document } of inOrder) {
      const source = await PDFDocument.load(read(document.recordId))
      await copyPages(source, merged, Number(file.startPage), Number(file.endPage))
    }
    return { content: Buffer.from(await merged.save()), pageCount: merged.getPageCount() }
  },

  async DOCUMENT_SPLIT(parts, read) {
    const files: Record<string, Uint8Array> = {}
    let pageCount = 0
    for (const { file, document } of parts) {
      const source = await PDFDocument.load(read(document.recordId))
      for (const [first, last] of splitRanges(file, document.filePage)) {
        const piece = await PDFDocument.create()
        await copyPages(source, piece, first, last)
        // Counts the pages of the pieces, so ranges 1-3 and 2-4 of one file make 6.
        pageCount += piece.getPageCount()
        files[freeName(files, `${document.title.replace(/\.pdf$/i, '')}_${first}-${last}`)] =
          await piece.save()
      }
    }
    return { content: Buffer.from(zipSync(files)), pageCount }
  },
}

/** Files of one name may be split together. */
function freeName(files: object, name: string) {
  // The second a_1-2.pdf becomes "a_1-2 (1).pdf"; without this it would replace the first in the
  // zip.
  let free = `${name}.pdf`
  for (let number = 1; free in files; number++) free = `${name} (${number}).pdf`
  return free
}

async function copyPages(source: PDFDocument, target: PDFDocument, first: number, last: number) {
  const end = Math.min(last, source.getPageCount())
  // Pages count from 1 in requests and from 0 in the library. Pages 4 to 9 of a file with 5 give
  // the places 3 and 4. A first page past the end gives an empty list, and nothing is copied.
  const places = Array.from(
    { length: Math.max(0, end - first + 1) },
    (_, place) => first - 1 + place,
  )
  for (const page of await target.copyPages(source, places)) target.addPage(page)
}

function splitRanges(file: Fields, filePage: number): [first: number, last: number][] {
  const pages = (range: string): [number, number] => {
    // A single page has no second group, so "4" is read as 4 to 4.
    const [, first, last = first] = rangeText.exec(range) ?? []
    return [Number(first), Number(last)]
  }
  if (file.splitMode === 'PAGE_RANGE') {
    // A range written backwards, such as "7-3", is taken as 3 to 7.
    return texts(file, 'ranges')
      .map(pages)
      .map(([one, other]) => [Math.min(one, other), Math.max(one, other)])
  }
  // Without an output range the whole file is split.
  const [start, end] = pages(optionalText(file, 'outputRange') ?? `1-${filePage}`)
  const size = Number(file.maxPageCount)
  const ranges: [number, number][] = []
  // The range 2-8 with at most 3 pages gives 2-4, 5-7 and 8-8; the last piece takes what is left.
  for (let first = start; first <= end; first += size) {
    ranges.push([first, Math.min(first + size - 1, end)])
  }
  return ranges
}
