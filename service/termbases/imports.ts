/*
 * Brings terms into termbases from two kinds of upload: a filled workbook, which is imported
 * within the request, and a document, whose terms go through a task that the client asks about
 * until it is done. Both reach importTerms, which stores the terms if none is in conflict, and
 * otherwise stores nothing and returns a preview. The user's choice comes back through
 * submitHotwordImport, which saves it. Tasks are kept in the store, and those still running are
 * taken up again at registration.
 */
import { randomUUID } from 'node:crypto'
import type { BusinessCall, BusinessHandler } from '../business/call'
import type { Clock } from '../clock'
import { documentTypes, onlyFile } from '../documents/uploads'
import type { Endpoints } from '../endpoints'
import { choice, type Fields, filledText, records } from '../fields'
import { paged } from '../paged'
import { ok, Refusal } from '../reply'
import { compareTerms } from './compare'
import { findTerms } from './find-terms'
import { findTerm, readHeading, readTerm } from './read'
import {
  CAPACITY,
  createTerm,
  glossaryOf,
  refuseOverflow,
  type Term,
  type Termbases,
  type TermTexts,
} from './termbases'
import { readTermRows } from './workbook'

/** Milliseconds that a document is read, and that its terms are looked for after that. */
const READING = 3000
const FINDING = 3000

/** Where the terms of an import go: a termbase, one of its glossaries, or a termbase yet to be made. */
interface Destination extends Pick<BusinessCall, 'owner' | 'enterprise'> {
  /**
   * The fields of the request: baseId names an existing termbase; without it, name, source and
   * target describe the new one.
   */
  fields: Fields
}

/**
 * Starts as running and ends as completed or failed, or as pending_confirm when the user has to
 * choose; submitting the choice then completes it.
 */
interface ExtractionTask extends Destination {
  recordId: string
  extractStatus: 'running' | 'pending_confirm' | 'completed' | 'failed'
  parseStatus: 'running' | 'success'
  /**
   * Filled before the task is stored; the timers only decide when the terms are imported.
   */
  found: TermTexts[]
  /**
   * Stays 0 until the import has succeeded; after a submission it counts the terms added and
   * updated.
   */
  termsCount: number
  importPreview?: object
}

/** Imports of filled templates, and of the terms that are found in documents. */
export function registerImports({ business, store }: Endpoints, bases: Termbases, clock: Clock) {
  const tasks = store.keep('term-extractions', () => ({ all: [] as ExtractionTask[] }))
  const on = (name: string, handler: BusinessHandler) =>
    business(`/business/v1/doc/${name}`, handler)

  /** Refuses a destination that can't take terms; what it holds already. */
  function look(to: Destination) {
    // The terms returned here are the live list of the glossary, which save changes in place.
    if (to.fields.baseId !== undefined) return glossaryOf(bases.findWritable(to), to)
    bases.refuseTakenName(to.owner, readHeading(to.fields).name)
    return { terms: [] as Term[], capacity: CAPACITY.ordinary, type: undefined }
  }

  /** The terms that must wait for the user's choice, as the client shows them; or none, and all are stored. */
  function importTerms(to: Destination, found: TermTexts[]) {
    const { terms, capacity, type } = look(to)
    // The recognition glossary holds no translations. If they were left in, a source stored
    // without one would come up as a conflict with the same source from the file.
    const texts = type === 'IAT' ? found.map(term => ({ ...term, targetText: '' })) : found
    const sorted = compareTerms(texts, terms)
    // A group led by a stored term needs no more room, since the user keeps one of its terms. Each
    // other group will take one place: with 98 stored, one normal term and one new group make 100,
    // which still fits a capacity of 100.
    const newGroups = sorted.conflictGroups.filter(([first]) => first?.source !== 'DATABASE')
    refuseOverflow(terms, sorted.normalTerms.length + newGroups.length, capacity)
    if (sorted.conflictGroups.length === 0) {
      save(to, sorted.normalTerms.map(createTerm))
      return undefined
    }
    const { baseId = '', name, source, target } = to.fields
    return { importPreview: true, baseId, ...sorted, name, source, target }
  }

  // Whatever can refuse the import runs before the first change, so a refused one leaves the
  // termbase as it was.
  function save(to: Destination, added: Term[], updates: Fields[] = []) {
    const isNew = to.fields.baseId === undefined
    const { terms: stored, capacity } = look(to)
    // An import whose answer got lost comes once more.
    const fresh = added.filter(
      ({ srcText, targetText }) =>
        !stored.some(term => term.srcText === srcText && term.targetText === targetText),
    )
    // Counts only what isn't stored yet, so repeating an import that filled the termbase isn't
    // refused as an overflow.
    refuseOverflow(stored, fresh.length, capacity)
    // All updates are looked up and read before one is applied; a missing term in the last would
    // otherwise leave the earlier ones changed.
    const changes = updates.map(update => ({
      term: findTerm(stored, filledText(update, 'contentId')),
      texts: readTerm(update),
    }))
    const termbase = isNew ? bases.add(to.owner, readHeading(to.fields)) : bases.findWritable(to)
    // For a new termbase, look gave an empty list that belongs to no termbase, so the terms must
    // go into the list of the one just made.
    const terms = isNew ? termbase.terms : stored
    // Assigning into the stored term keeps its contentId.
    for (const { term, texts } of changes) Object.assign(term, texts)
    terms.push(...fresh)
    bases.touch(termbase)
  }

  on('uploadHotwordFile', call => {
    // Refuses a wrong destination before the file is read.
    look(call)
    const rows = readTermRows(onlyFile(call.files).content)
    if (rows.length === 0) throw new Refusal('610019', 'The file holds no terms')
    // Rows with a blank source are skipped; the file is refused only if no other rows remain.
    const terms = rows.filter(({ srcText }) => srcText.trim())
    if (terms.length === 0) throw new Refusal('610017', 'No row has a source')
    return ok(
      importTerms(
        call,
        terms.map(term => readTerm({ ...term })),
      ) ?? null,
    )
  })

  const findTask = ({ fields, owner }: BusinessCall) => {
    const recordId = filledText(fields, 'recordId')
    // A task of another owner is refused just like an unknown one.
    const found = tasks.value.all.find(one => one.recordId === recordId && one.owner === owner)
    if (!found) throw new Refusal('101003', 'There is no such extraction')
    return found
  }

  function work(task: ExtractionTask) {
    clock.after(READING, () => {
      task.parseStatus = 'success'
      tasks.save()
    })
    // Both timers start together, so this one waits for the sum of the two times.
    clock.after(READING + FINDING, () => {
      // Cancelled meanwhile.
      if (!tasks.value.all.includes(task)) return
      try {
        // Without conflicts this already stores the terms. A document with no terms completes
        // without touching the termbase.
        task.importPreview = task.found.length > 0 ? importTerms(task, task.found) : undefined
        task.extractStatus = task.importPreview ? 'pending_confirm' : 'completed'
        task.termsCount = task.found.length
      } catch {
        // The destination is checked again at this point, so a termbase that was deleted or filled
        // up since the upload leads here.
        task.extractStatus = 'failed'
      }
      tasks.save()
    })
  }
  // The service was ended while it worked on them.
  for (const task of tasks.value.all) if (task.extractStatus === 'running') work(task)

  on('extract/upload', async ({ fields, files, owner, enterprise }) => {
    // The task keeps only what describes the destination; fileType matters just for reading the
    // file.
    const { fileType: _, ...destination } = fields
    look({ owner, enterprise, fields: destination })
    const type = choice(fields, 'fileType', documentTypes)
    const task: ExtractionTask = {
      recordId: randomUUID(),
      owner,
      enterprise,
      fields: destination,
      extractStatus: 'running',
      parseStatus: 'running',
      found: await findTerms(onlyFile(files), type),
      termsCount: 0,
    }
    // Newest first, which is also the order of the list that clients get.
    tasks.value.all.unshift(task)
    tasks.save()
    work(task)
    return ok({ recordId: task.recordId })
  })

  on('extract/record', call => {
    const { recordId, extractStatus, parseStatus, termsCount, importPreview, fields } =
      findTask(call)
    // Clients get this as a JSON string within the reply; in the list a similar string carries the
    // baseId instead.
    const ext_info = JSON.stringify({ termsCount })
    const { glossaryType } = fields
    return ok({ recordId, extractStatus, parseStatus, ext_info, importPreview, glossaryType })
  })

  on('extract/list', ({ fields, owner }) => {
    const own = tasks.value.all.filter(task => task.owner === owner)
    const listed = own.map(({ recordId, extractStatus, parseStatus, fields: { baseId } }) => ({
      recordId,
      extractStatus,
      parseStatus,
      extInfo: JSON.stringify({ baseId }),
    }))
    return paged(listed, fields)
  })

  on('extract/cancel', call => {
    const task = findTask(call)
    // Taking the task out of the list is enough: its second timer finds it missing and imports
    // nothing. Terms already stored stay.
    tasks.value.all = tasks.value.all.filter(one => one !== task)
    tasks.save()
    return ok()
  })

  on('submitHotwordImport', call => {
    const { fields } = call
    const added = records(fields, 'addTerms').map(term => createTerm(readTerm(term)))
    const updates = records(fields, 'updateTerms')
    const task = fields.recordId === undefined ? undefined : findTask(call)
    const { baseId, ...heading } = fields
    // A task brings its own destination, whatever the request names. Otherwise a name means a new
    // termbase, and baseId must be left out, because look takes any baseId but undefined for an
    // existing termbase.
    save(task ?? { ...call, fields: fields.name === undefined ? fields : heading }, added, updates)
    if (task) {
      Object.assign(task, { extractStatus: 'completed', importPreview: undefined })
      task.termsCount = added.length + updates.length
      tasks.save()
    }
    return ok()
  })
}
