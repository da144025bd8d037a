/*
 * Holds the termbases of all owners in one stored list and keeps the rules on them: who may change
 * what, which names are free and how many terms fit. Lookups hand out the stored objects
 * themselves, so callers change these directly and then call touch to save them. A request finds
 * its termbase first and passes it to glossaryOf, which picks the list of terms and its capacity.
 * The initial state comes from the seeded accounts.
 */
import { randomUUID } from 'node:crypto'
import { seedEnterprise, seeds } from '../accounts/seeds'
import type { BusinessCall } from '../business/call'
import { choice, filledText } from '../fields'
import { INVALID, Refusal } from '../reply'
import type { Kept, Store } from '../store'

export interface TermTexts {
  srcText: string
  targetText: string
}

/**
 * The id stays the same when the texts change, and tells apart terms that share a source.
 */
export interface Term extends TermTexts {
  contentId: string
}

export type Heading = Pick<Termbase, 'name' | 'source' | 'target'>

export interface Termbase {
  baseId: string
  /** Whose termbase it is: a user, or an enterprise. */
  owner: string
  name: string
  source: string
  target: string
  createTime: number
  updateTime: number
  /**
   * Terms can be changed in ordinary and device termbases only. A device termbase can't be renamed
   * or deleted, a managed one can't be deleted either, but a frozen one can.
   */
  kind: 'ordinary' | 'device' | 'managed' | 'frozen'
  terms: Term[]
  /** The recognition glossary of a user's device termbase; its translation glossary is `terms`. */
  recognitionTerms: Term[]
}

/**
 * IAT and ITS apply to the two glossaries of a user's device termbase, ordinary to all other
 * cases.
 */
export const CAPACITY = { ordinary: 100, IAT: 100, ITS: 200 }

/** The termbases of all users. */
export class Termbases {
  private readonly state: Kept<{ termbases: Termbase[] }>

  constructor(store: Store) {
    this.state = store.keep('termbases', () => ({ termbases: seededTermbases() }))
  }

  /** Newest first. */
  of(owner: string) {
    // New termbases are pushed at the end, hence the reversal; filter has made a new array, so the
    // stored order isn't touched.
    return this.state.value.termbases.filter(one => one.owner === owner).reverse()
  }

  find({ fields, owner }: Pick<BusinessCall, 'fields' | 'owner'>) {
    const baseId = filledText(fields, 'baseId')
    // Searches only what the owner has, so the id of someone else's termbase is refused like an
    // unknown one.
    const found = this.of(owner).find(one => one.baseId === baseId)
    if (!found) throw new Refusal('101003', 'The termbase does not exist')
    return found
  }

  /** The same, for a change of the termbase. */
  findWritable(call: Pick<BusinessCall, 'fields' | 'owner'>) {
    const found = this.find(call)
    if (found.kind === 'managed' || found.kind === 'frozen') {
      throw new Refusal('500004', 'The termbase can only be viewed and exported')
    }
    return found
  }

  add(owner: string, texts: Heading) {
    // Refuses before anything is made or stored.
    this.refuseTakenName(owner, texts.name)
    const made = createTermbase(owner, 'ordinary', texts)
    this.state.value.termbases.push(made)
    this.state.save()
    return made
  }

  rename(termbase: Termbase, name: string) {
    // Without this, the termbase would find its own name taken.
    if (name === termbase.name) return
    this.refuseTakenName(termbase.owner, name)
    termbase.name = name
    this.touch(termbase)
  }

  delete(owner: string, baseIds: string[]) {
    const found = this.of(owner).filter(one => baseIds.includes(one.baseId))
    // The set keeps an id that was sent twice from looking like a missing termbase. One missing or
    // provided termbase refuses the whole request, before any is removed.
    if (found.length < new Set(baseIds).size) throw new Refusal('101003', 'A termbase is gone')
    if (found.some(({ kind }) => kind === 'managed' || kind === 'device')) {
      throw new Refusal('500004', 'The service provides this termbase')
    }
    this.state.value.termbases = this.state.value.termbases.filter(one => !found.includes(one))
    this.state.save()
  }

  /** Call after changing a termbase or its terms. */
  touch(termbase: Termbase) {
    termbase.updateTime = Date.now()
    this.state.save()
  }

  refuseTakenName(owner: string, name: string) {
    // Names are compared exactly, and only among the termbases of one owner; another owner may use
    // the same name.
    if (this.of(owner).some(one => one.name === name)) {
      throw new Refusal('610016', 'The name is taken')
    }
  }
}

/** The terms that a request is about, and how many of them there may be. */
export function glossaryOf(
  termbase: Termbase,
  { fields, enterprise }: Pick<BusinessCall, 'fields' | 'enterprise'>,
) {
  // For an enterprise, a device termbase counts as one plain glossary, so a glossaryType is
  // refused there too rather than ignored.
  if (termbase.kind !== 'device' || enterprise) {
    if (fields.glossaryType !== undefined) {
      throw new Refusal(INVALID, 'Only the device termbase of a user has glossaryType')
    }
    return { terms: termbase.terms, capacity: CAPACITY.ordinary }
  }
  const type = choice(fields, 'glossaryType', ['IAT', 'ITS'])
  const terms = type === 'IAT' ? termbase.recognitionTerms : termbase.terms
  // The list is the termbase's own, not a copy: what callers push into it is in the termbase. The
  // type is returned only in this case.
  return { terms, capacity: CAPACITY[type], type }
}

export const createTerm = (texts: TermTexts): Term => ({
  contentId: randomUUID(),
  ...texts,
})

/**
 * Filling up exactly is allowed: with 99 stored and a capacity of 100, one more passes and two are
 * refused.
 */
export function refuseOverflow(terms: Term[], more: number, capacity: number) {
  if (terms.length + more > capacity) throw new Refusal('610014', 'The termbase is full')
}

function createTermbase(
  owner: string,
  kind: Termbase['kind'],
  texts: Heading,
  terms: Term[] = [],
): Termbase {
  // Read once, so that a new termbase has equal times.
  const now = Date.now()
  const times = { createTime: now, updateTime: now }
  return { baseId: randomUUID(), owner, kind, ...texts, ...times, terms, recognitionTerms: [] }
}

/** The first seeded user and the seeded enterprise have a termbase of every kind. */
function seededTermbases() {
  const languages = { source: 'cmn-Hans-CN', target: 'en-US' }
  const make = (owner: string, kind: Termbase['kind'], name: string, pairs: [string, string][]) =>
    createTermbase(
      owner,
      kind,
      { name, ...languages },
      pairs.map(([srcText, targetText]) => createTerm({ srcText, targetText })),
    )
  // The prefix is part of the owner, so a user and an enterprise with the same id stay apart.
  const owners = [`user-seed${seeds[0]?.phone}`, `enterprise-${seedEnterprise.enterpriseId}`]
  return owners.flatMap(owner => [
    make(owner, 'device', '行业定制术语库', [['提单', 'bill of lading']]),
    make(owner, 'managed', '外贸常用语', [
      ['信用证', 'letter of credit'],
      ['到岸价', 'cost, insurance and freight'],
    ]),
    make(owner, 'frozen', '旧版合同用语', [['违约金', 'liquidated damages']]),
    make(owner, 'ordinary', '产品名称', [
      ['晨光茶', 'Morning Tea'],
      ['静港', 'Quiet Harbour'],
    ]),
  ])
}
