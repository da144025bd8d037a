import { randomUUID } from 'node:crypto'
import { GONE, Refusal } from '../reply'
import type { Kept, Store } from '../store'

/** What a record holds besides its place in the library; the fields differ from scene to scene. */
export interface RecordContent {
  srcLang: string
  targetLang: string
  srcText?: string
  targetText?: string
  title?: string
  desc?: string
  [more: string]: unknown
}

/** The `type` of an interpretation between two who share the earbuds. */
export const AI_INTERPRETATION = 3

interface Favourite {
  favorId: string
  favorTime: number
}

/** A sentence that was recognised in a photo; they are counted from 1. */
export interface PhotoSentence {
  seq: number
  srcText: string
  targetText: string
}

export interface LibraryRecord {
  recordId: string
  /** The user or the enterprise that it belongs to. */
  owner: string
  scene: string
  /** The kind of client that made it: "Web", "PC", "Android" or "IOS". */
  platform: string
  createTime: number
  updateTime: number
  favorId?: string
  favorTime?: number
  /** Favourites of single sentences of a photo, by the sentence's number. */
  sentences?: Partial<Record<string, Favourite>>
  /** A sample whose details have been made. */
  isWhole?: boolean
  /** Gone from the history; its favourite lives on. */
  deleted?: boolean
  content: RecordContent
}

const libraries = new WeakMap<Store, RecordLibrary>()

/** The records of all users, from whatever part of the service. */
export class RecordLibrary {
  private readonly kept: Kept<{ records: LibraryRecord[] }>

  private constructor(store: Store) {
    this.kept = store.keep('records', () => ({ records: [] }))
  }

  static of(store: Store) {
    const library = libraries.get(store) ?? new RecordLibrary(store)
    libraries.set(store, library)
    return library
  }

  add(
    owner: string,
    scene: string,
    content: RecordContent,
    { platform = 'Web', createTime = Date.now(), recordId = newId() } = {},
  ) {
    const record: LibraryRecord = {
      recordId,
      owner,
      scene,
      platform,
      createTime,
      updateTime: createTime,
      content,
    }
    this.kept.value.records.push(record)
    this.kept.save()
    return record
  }

  /** Takes many finished records in at once. */
  addAll(records: readonly LibraryRecord[]) {
    this.kept.value.records.push(...records)
    this.kept.save()
  }

  update(record: LibraryRecord, content: Partial<RecordContent>) {
    Object.assign(record.content, content)
    record.updateTime = Date.now()
    this.kept.save()
  }

  /** Adds what was always part of a record, so that it keeps its place in the history. */
  complete(record: LibraryRecord, content: Partial<RecordContent>) {
    Object.assign(record.content, content)
    this.kept.save()
  }

  /** Everybody's records of a scene. */
  all(scene: string) {
    return this.kept.value.records.filter(record => record.scene === scene && !record.deleted)
  }

  /** The history of an owner, the latest change first. */
  history(owner: string) {
    return this.of(owner)
      .filter(record => !record.deleted)
      .sort((one, other) => other.updateTime - one.updateTime)
  }

  /** The favourites of an owner, the latest first; a photo's sentence is one of its own. */
  favourites(owner: string) {
    return this.of(owner)
      .flatMap(record => [record, ...sentencesOf(record)])
      .filter(record => record.favorId)
      .sort((one, other) => (other.favorTime ?? 0) - (one.favorTime ?? 0))
  }

  find(owner: string, recordId: string) {
    return found(this.history(owner).find(record => record.recordId === recordId))
  }

  favour(record: LibraryRecord) {
    record.favorId ??= newId()
    record.favorTime ??= Date.now()
    this.kept.save()
    return record.favorId
  }

  favourSentence(record: LibraryRecord, seq: number) {
    record.sentences ??= {}
    record.sentences[seq] ??= { favorId: newId(), favorTime: Date.now() }
    this.kept.save()
    return record.sentences[seq].favorId
  }

  /** Takes favourites back; refuses when none of them exists. */
  unfavour(owner: string, favorIds: readonly string[]) {
    const isMeant = ({ favorId = '' }: { favorId?: string }) => favorIds.includes(favorId)
    found(this.favourites(owner).find(isMeant))
    for (const record of this.of(owner)) {
      for (const [seq, favourite] of Object.entries(record.sentences ?? {})) {
        if (favourite && isMeant(favourite)) delete record.sentences?.[seq]
      }
      if (!isMeant(record)) continue
      delete record.favorId
      delete record.favorTime
    }
    this.clean()
  }

  /** Deletes from the history; refuses when none of the records exists. */
  delete(owner: string, recordIds: readonly string[]) {
    const records = this.history(owner).filter(({ recordId }) => recordIds.includes(recordId))
    found(records[0])
    for (const record of records) record.deleted = true
    this.clean()
  }

  private of(owner: string) {
    // The newest come first where times are equal.
    return this.kept.value.records.filter(record => record.owner === owner).reverse()
  }

  private clean() {
    const { value } = this.kept
    value.records = value.records.filter(
      record => !record.deleted || record.favorId || sentencesOf(record).length > 0,
    )
    this.kept.save()
  }
}

/** The favourites among a photo's sentences, each as a record that holds nothing else. */
function sentencesOf({ sentences = {}, ...record }: LibraryRecord): LibraryRecord[] {
  const known = (record.content.ocrText ?? []) as PhotoSentence[]
  return known.flatMap(sentence => {
    const favourite = sentences[sentence.seq]
    if (!favourite) return []
    const { srcText, targetText } = sentence
    const own = { type: 'PART', thumbnail: '', ocrText: [sentence], srcText, targetText }
    return { ...record, ...favourite, content: { ...record.content, ...own } }
  })
}

export function found(record: LibraryRecord | undefined) {
  if (!record) throw new Refusal(GONE, 'The record is gone')
  return record
}

const newId = () => randomUUID().replaceAll('-', '')
