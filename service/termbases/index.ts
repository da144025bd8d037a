import type { BusinessHandler } from '../business/call'
import { NOT_OFFERED } from '../business/not-offered'
import type { Endpoints } from '../endpoints'
import {
  type Fields,
  filledText,
  isRecord,
  list,
  number,
  optionalText,
  text,
  texts,
} from '../fields'
import { ok, Refusal } from '../reply'
import { CAPACITY, createTerm, glossaryOf, type Term, type Termbase, Termbases } from './termbases'

const LONGEST_NAME = 16
const LONGEST_TERM = 100

/** Termbases and their terms. Reading terms out of files is left to the real service. */
export function termbases({ business, store }: Endpoints) {
  const bases = new Termbases(store)
  const on = (name: string, handler: BusinessHandler) =>
    business(`/business/v1/doc/${name}`, handler)

  on('queryHotwordBases', ({ fields, owner, enterprise }) => {
    const all = bases.of(owner).map(one => describe(one, !enterprise))
    return paged(all, fields)
  })

  on('queryHotwordBase', call => ok(describe(bases.find(call), !call.enterprise)))

  on('addHotwordBase', ({ fields, owner }) => {
    const { baseId } = bases.add(owner, readHeading(fields))
    return ok({ baseId })
  })

  on('updateHotwordBase', call => {
    const termbase = bases.findWritable(call)
    if (termbase.kind === 'device') throw new Refusal('500004', 'The service names this termbase')
    bases.rename(termbase, readName(call.fields))
    return ok()
  })

  on('batchDeleteHotwordBases', ({ fields, owner }) => {
    bases.delete(owner, texts(fields, 'baseIds'))
    return ok()
  })

  on('exportHotwordBase', call => {
    const { terms } = glossaryOf(bases.find(call), call)
    const keyword = (optionalText(call.fields, 'keyword') ?? '').toLowerCase()
    const matches = (part: string) => part.toLowerCase().includes(keyword)
    return ok(terms.filter(term => matches(term.srcText) || matches(term.targetText)))
  })

  on('addHotwordContent', call => {
    const termbase = bases.findWritable(call)
    const { terms, capacity } = glossaryOf(termbase, call)
    const term = createTerm(readTerm(call.fields))
    refuseRepeated(terms, term)
    refuseOverflow(terms, 1, capacity)
    terms.push(term)
    bases.touch(termbase)
    return ok(term)
  })

  on('updateHotwordContent', call => {
    const termbase = bases.findWritable(call)
    const { terms } = glossaryOf(termbase, call)
    const term = findTerm(terms, filledText(call.fields, 'contentId'))
    const changed = { ...term, ...readTerm(call.fields) }
    refuseRepeated(terms, changed)
    Object.assign(term, changed)
    bases.touch(termbase)
    return ok()
  })

  on('batchDeleteHotwordContent', call => {
    const termbase = bases.findWritable(call)
    const { terms } = glossaryOf(termbase, call)
    const gone = texts(call.fields, 'contentIds').map(id => findTerm(terms, id, '610015'))
    for (const term of gone) terms.splice(terms.indexOf(term), 1)
    bases.touch(termbase)
    return ok()
  })

  on('submitHotwordImport', call => {
    const { fields, owner } = call
    const added = readTerms(fields, 'addTerms').map(term => createTerm(readTerm(term)))
    const updates = readTerms(fields, 'updateTerms')
    if (fields.name !== undefined) {
      refuseOverflow([], added.length, CAPACITY.ordinary)
      const made = bases.add(owner, readHeading(fields))
      made.terms.push(...added)
      bases.touch(made)
      return ok()
    }
    const termbase = bases.findWritable(call)
    const { terms, capacity } = glossaryOf(termbase, call)
    refuseOverflow(terms, added.length, capacity)
    const changes = updates.map(update => ({
      term: findTerm(terms, filledText(update, 'contentId')),
      texts: readTerm(update),
    }))
    for (const { term, texts } of changes) Object.assign(term, texts)
    terms.push(...added)
    bases.touch(termbase)
    return ok()
  })

  on('extract/list', ({ fields }) => paged([], fields))
  for (const name of ['uploadHotwordFile', 'extract/upload', 'extract/record', 'extract/cancel']) {
    on(name, () => {
      throw new Refusal(NOT_OFFERED, 'The local service does not read terms out of files')
    })
  }
  return {}
}

/** A termbase as clients see it; only its user, not an enterprise, sees the two glossaries of a device. */
function describe(termbase: Termbase, personal: boolean) {
  const { baseId, owner, name, source, target, createTime, updateTime, kind } = termbase
  const { terms, recognitionTerms } = termbase
  return {
    baseId,
    userId: owner,
    name,
    source,
    target,
    number: terms.length,
    total: CAPACITY.ordinary,
    ...(kind === 'device' &&
      personal && {
        iatNumber: recognitionTerms.length,
        iatTotal: CAPACITY.IAT,
        itsNumber: terms.length,
        itsTotal: CAPACITY.ITS,
      }),
    createTime,
    updateTime,
    transDeviceSpecial: kind === 'device',
    operationManaged: kind === 'managed',
    available: kind !== 'frozen',
  }
}

function paged(all: object[], fields: Fields) {
  const [pageNumber, pageSize] = [number(fields, 'pageNumber'), number(fields, 'pageSize')]
  const start = (pageNumber - 1) * pageSize
  return ok(all.slice(start, start + pageSize), { total: all.length, pageSize, pageNumber })
}

function readName(fields: Fields) {
  const name = filledText(fields, 'name')
  if (name.length > LONGEST_NAME) throw new Refusal('010003', 'The name is too long')
  return name
}

const readHeading = (fields: Fields) => ({
  name: readName(fields),
  source: filledText(fields, 'source'),
  target: filledText(fields, 'target'),
})

function readTerm(fields: Fields) {
  const [srcText, targetText] = [filledText(fields, 'srcText'), text(fields, 'targetText')]
  if (Math.max(srcText.length, targetText.length) > LONGEST_TERM) {
    throw new Refusal('610018', 'The term is too long')
  }
  return { srcText, targetText }
}

const readTerms = (fields: Fields, name: string) =>
  list(fields, name).map(term => {
    if (!isRecord(term)) throw new Refusal('010003', `${name} must hold records`)
    return term
  })

function findTerm(terms: Term[], contentId: string, refusal = '101003') {
  const found = terms.find(one => one.contentId === contentId)
  if (!found) throw new Refusal(refusal, 'The term is gone')
  return found
}

function refuseRepeated(terms: Term[], { contentId, srcText, targetText }: Term) {
  const repeated = terms.some(
    one => one.contentId !== contentId && one.srcText === srcText && one.targetText === targetText,
  )
  if (repeated) throw new Refusal('610013', 'The term exists already')
}

function refuseOverflow(terms: Term[], more: number, capacity: number) {
  if (terms.length + more > capacity) throw new Refusal('610014', 'The termbase is full')
}
