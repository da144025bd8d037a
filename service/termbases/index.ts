/*
 * Registers the requests with which clients list, change and export termbases and their terms, and
 * adds the imports and templates. The handlers that change terms find a writable termbase, take
 * its live list from glossaryOf, change that list in place and call touch, which saves it. The
 * returned object reaches the same termbases by user id, without a request, and moves the clock on
 * which imports wait.
 */
import type { BusinessHandler } from '../business/call'
import { Clock } from '../clock'
import type { Endpoints } from '../endpoints'
import { filledText, optionalText, texts } from '../fields'
import { paged } from '../paged'
import { ok, Refusal } from '../reply'
import { registerImports } from './imports'
import { findTerm, readHeading, readName, readTerm } from './read'
import { registerTemplates } from './templates'
import {
  CAPACITY,
  createTerm,
  glossaryOf,
  refuseOverflow,
  type Term,
  type Termbase,
  Termbases,
} from './termbases'

/** A term and its translation. */
export type TermPair = [srcText: string, targetText: string]

/** Termbases, their terms, and what users import into them. */
export function termbases(endpoints: Endpoints) {
  const { business, store } = endpoints
  const bases = new Termbases(store)
  const on = (name: string, handler: BusinessHandler) =>
    business(`/business/v1/doc/${name}`, handler)

  on('queryHotwordBases', ({ fields, owner, enterprise }) => {
    // An enterprise gets its termbases without the numbers of the device glossaries.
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
    // A device termbase passes findWritable because its terms may change; its name may not.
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
    // Without a keyword each term matches, so the whole glossary is exported. Case doesn't matter,
    // and a match in either text is enough.
    const keyword = (optionalText(call.fields, 'keyword') ?? '').toLowerCase()
    const matches = (part: string) => part.toLowerCase().includes(keyword)
    return ok(terms.filter(term => matches(term.srcText) || matches(term.targetText)))
  })

  on('addHotwordContent', call => {
    const termbase = bases.findWritable(call)
    const { terms, capacity } = glossaryOf(termbase, call)
    const term = createTerm(readTerm(call.fields))
    // Comes before the check for room, so a repeated term is reported as such even when the
    // termbase is full.
    refuseRepeated(terms, term)
    refuseOverflow(terms, 1, capacity)
    terms.push(term)
    bases.touch(termbase)
    // The client learns the contentId here, which it needs to change or delete the term.
    return ok(term)
  })

  on('updateHotwordContent', call => {
    const termbase = bases.findWritable(call)
    const { terms } = glossaryOf(termbase, call)
    const term = findTerm(terms, filledText(call.fields, 'contentId'))
    // A copy, so that a refused change leaves the stored term alone. It keeps the contentId, by
    // which refuseRepeated skips the term itself.
    const changed = { ...term, ...readTerm(call.fields) }
    refuseRepeated(terms, changed)
    // The stored object is changed rather than replaced, so it keeps its place in the list.
    Object.assign(term, changed)
    bases.touch(termbase)
    return ok()
  })

  on('batchDeleteHotwordContent', call => {
    const termbase = bases.findWritable(call)
    const { terms } = glossaryOf(termbase, call)
    // As a set, an id that was sent twice counts once in the comparison below.
    const ids = new Set(texts(call.fields, 'contentIds'))
    const kept = terms.filter(({ contentId }) => !ids.has(contentId))
    const isAllThere = terms.length - kept.length === ids.size
    // Empties and refills the same array, because the termbase holds that one; a new array would
    // never reach it.
    terms.splice(0, terms.length, ...kept)
    bases.touch(termbase)
    // Refused only after the deletion is saved: of two ids with one unknown, the known term is
    // gone, and the client still hears that something was missing.
    if (!isAllThere) throw new Refusal('610015', 'Some terms were gone already')
    return ok()
  })

  // One clock for the imports and for pass below, so that passing time there reaches the timers of
  // the extraction tasks.
  const clock = new Clock()
  registerImports(endpoints, bases, clock)
  registerTemplates(endpoints)
  return {
    /** Lets time pass for the documents in which terms are being looked for. */
    pass: (time: number) => clock.pass(time),
    /** What a user's termbase holds, to look at or to change behind the application's back. */
    of: (userid: string) => bases.of(`user-${userid}`),
    // Undefined when the user has no termbase of this name. Terms of the recognition glossary
    // aren't included.
    pairs: (userid: string, name: string) =>
      bases
        .of(`user-${userid}`)
        .find(base => base.name === name)
        ?.terms.map(({ srcText, targetText }): TermPair => [srcText, targetText]),
    /** Gives a user a termbase with these terms. */
    add(userid: string, name: string, terms: TermPair[]) {
      const languages = { source: 'cmn-Hans-CN', target: 'en-US' }
      // Refused, like a client's request, when the user has a termbase of this name already.
      const made = bases.add(`user-${userid}`, { name, ...languages })
      made.terms.push(...terms.map(([srcText, targetText]) => createTerm({ srcText, targetText })))
      return made
    },
  }
}

/** A termbase as clients see it; only its user, not an enterprise, sees the two glossaries of a device. */
function describe(termbase: Termbase, personal: boolean) {
  // Only the numbers of terms go out, not the lists. The spread below adds nothing when its
  // condition is false, so other termbases lack the four glossary fields altogether.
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

/**
 * Both texts must be equal: one source may stand there with two translations. The term with the
 * same contentId is passed over, so saving a term unchanged isn't refused.
 */
function refuseRepeated(terms: Term[], { contentId, srcText, targetText }: Term) {
  const repeated = terms.some(
    one => one.contentId !== contentId && one.srcText === srcText && one.targetText === targetText,
  )
  if (repeated) throw new Refusal('610013', 'The term exists already')
}
