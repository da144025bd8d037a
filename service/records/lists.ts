/*
 * Registers four endpoints for each kind of record: a page of the history, a page of the
 * favourites, and the details of one record from either. A call takes the owner's records from the
 * library, narrows them to the kind and then applies the search fields of the request. Lists and
 * details use the same filter, so the neighbours given with a record are those of the list that
 * was searched. Details wait for the record to be completed; lists show it as it stands.
 */
import type { BusinessCall } from '../business/call'
import type { Endpoints } from '../endpoints'
import { type Fields, filledText, number, optionalText, texts } from '../fields'
import { INVALID, ok, Refusal } from '../reply'
import { languageName } from '../speech-cloud/catalogue'
import {
  AI_INTERPRETATION,
  found,
  type LibraryRecord,
  type PhotoSentence,
  type RecordLibrary,
} from './library'

const LONGEST_PAGE = 100

/**
 * The content's `type` is untyped, and the conversion lets both 3 and "3" count.
 */
const isAiInterpretation = ({ scene, content }: LibraryRecord) =>
  scene === 'simul' && Number(content.type) === AI_INTERPRETATION

/** The middle of the paths' names, with the records that they are about. */
const kinds: Record<string, (record: LibraryRecord) => boolean> = {
  '': () => true,
  Text: ({ scene }) => scene === 'text',
  Audio: ({ scene }) => scene === 'audio',
  // Interpretations of type 3 are left out here because they have endpoints of their own,
  // registered last with `aiNames`. The kind with the empty name still includes them.
  Simul: record => record.scene === 'simul' && !isAiInterpretation(record),
  Ocr: ({ scene }) => scene === 'ocr',
  Doc: ({ scene }) => scene === 'doc',
  FyjVoice: ({ scene }) => scene === 'fyj_voice',
  FyjSession: ({ scene }) => scene === 'fyj_session',
  FyjOcr: ({ scene }) => scene === 'fyj_ocr',
  FyjTape: ({ scene }) => scene === 'fyj_tape',
  FyjLecture: ({ scene }) => scene === 'fyj_lecture',
  FyjAssist: ({ scene }) => scene === 'fyj_assist',
  FyjMeeting: ({ scene }) => scene === 'fyj_meeting',
  FyjSiTelecom: ({ scene }) => scene === 'fyj_si_telecom',
}

/** The history and the favourites of every scene, with paging, search and the details of one record. */
export function registerLists(
  { business }: Endpoints,
  library: RecordLibrary,
  complete: (record: LibraryRecord) => Promise<void>,
) {
  const history = (call: BusinessCall) => library.history(call.owner)
  const favourites = (call: BusinessCall) => library.favourites(call.owner)

  const register = (
    names: { list: string; favourites: string; detail: string; favouriteDetail: string },
    isMeant: (record: LibraryRecord) => boolean,
    /** The field that continues a list of favourites. */
    favouriteCursor: Cursor,
  ) => {
    const path = (name: string) => `/business/v1/${name}`
    business(path(names.list), call => page(call, history(call).filter(isMeant), 'recordId'))
    business(path(names.favourites), call =>
      page(call, favourites(call).filter(isMeant), favouriteCursor),
    )
    business(path(names.detail), call =>
      detail(call, history(call).filter(isMeant), 'recordId', complete),
    )
    business(path(names.favouriteDetail), call =>
      detail(call, favourites(call).filter(isMeant), 'favorId', complete),
    )
  }

  for (const [kind, isMeant] of Object.entries(kinds)) {
    const names = {
      list: `web${kind}RecordList`,
      favourites: `web${kind}FavorList`,
      detail: `web${kind}RecordDetail`,
      favouriteDetail: `web${kind}FavorDetail`,
    }
    register(names, isMeant, 'favorId')
  }
  const aiNames = {
    list: 'querySimulRecordList',
    favourites: 'webCallSimulFavorList',
    detail: 'querySimulRecordDetail',
    favouriteDetail: 'querySimulFavorDetail',
  }
  // This list of favourites is continued by recordId, unlike those above. The details of a
  // favourite are still looked up by favorId.
  register(aiNames, isAiInterpretation, 'recordId')
}

type Cursor = 'recordId' | 'favorId'

function page({ fields }: BusinessCall, records: LibraryRecord[], cursor: Cursor) {
  const pageSize = number(fields, 'pageSize')
  // The range is negated as a whole so that NaN, which fails every comparison, is refused too.
  if (!(pageSize >= 1 && pageSize <= LONGEST_PAGE)) {
    throw new Refusal(INVALID, `pageSize must be 1 to ${LONGEST_PAGE}`)
  }
  const matching = records.filter(filterOf(fields))
  const last = optionalText(fields, cursor)
  // The page starts after the record that the client saw last. With the matches a, b, c, d and the
  // cursor b, findIndex gives 1 and the page starts at 2, with c. An id that isn't found gives -1
  // + 1 = 0, the same as a first page, which is why `last` is tested again below.
  const start = last ? matching.findIndex(record => record[cursor] === last) + 1 : 0
  // Nothing follows a record that has gone meanwhile.
  const shown = last && start === 0 ? [] : matching.slice(start, start + pageSize)
  return ok(shown.map(describe), { total: matching.length })
}

async function detail(
  { fields, language }: BusinessCall,
  records: LibraryRecord[],
  key: Cursor,
  complete: (record: LibraryRecord) => Promise<void>,
) {
  const id = filledText(fields, key)
  const record = found(records.find(one => one[key] === id))
  await complete(record)
  const neighbours = records.filter(filterOf(fields))
  // This compares by identity, which works because `find` and `filter` pass on the same objects
  // from one `records` array. Fetching the favourites again here would break it for photo
  // sentences, whose records are built anew each time.
  const place = neighbours.indexOf(record)
  // A record that the search leaves out has place -1. Without the test, `place + 1` would be 0 and
  // the first match would be named as its neighbour.
  const idAt = (index: number) => (place < 0 ? '' : (neighbours[index]?.[key] ?? ''))
  const [previous, next] =
    key === 'recordId' ? ['preRecordId', 'nextRecordId'] : ['preFavorId', 'nextFavorId']
  return ok({
    ...describe(record),
    srcLangCN: languageName(record.content.srcLang, language),
    targetLangCN: languageName(record.content.targetLang, language),
    [previous]: idAt(place - 1),
    [next]: idAt(place + 1),
  })
}

function filterOf(fields: Fields) {
  const words = (optionalText(fields, 'searchKey') ?? '').trim().toLowerCase()
  const start = Number(optionalText(fields, 'createTimeStart') || 0)
  // Without an end the limit is Infinity, so no record is too late. Text that isn't a number
  // becomes NaN, and then no record matches.
  const end = Number(optionalText(fields, 'createTimeEnd') || Infinity)
  const platforms = fields.platform === undefined ? undefined : texts(fields, 'platform')
  const deviceId = optionalText(fields, 'deviceId')
  return ({ platform, createTime, content }: LibraryRecord) => {
    const { title = '', desc = '', srcText = '', targetText = '' } = content
    return (
      (!platforms || platforms.includes(platform)) &&
      (deviceId === undefined || content.deviceId === deviceId) &&
      createTime >= start &&
      createTime <= end &&
      [title, desc, srcText, targetText].some(text => text.toLowerCase().includes(words))
    )
  }
}

/**
 * The order of the parts matters: `title` is a default that the content may replace, while
 * recordId and the fields after it win over fields of the same name in the content. Times go out
 * as text.
 */
const describe = ({ recordId, scene, platform, createTime, ...record }: LibraryRecord) => ({
  title: '',
  ...record.content,
  ...sentencesOf(record),
  recordId,
  scene,
  platform,
  createTime: `${createTime}`,
  updateTime: `${record.updateTime}`,
  favor: record.favorId !== undefined,
  favorId: record.favorId ?? '',
})

/** A photo's sentences with the favourites among them. */
function sentencesOf({ content, sentences = {} }: Pick<LibraryRecord, 'content' | 'sentences'>) {
  // An empty object adds nothing when `describe` spreads it, so content without a list of
  // sentences stays as it is.
  if (!Array.isArray(content.ocrText)) return {}
  const ocrText = content.ocrText.map((sentence: PhotoSentence) => {
    const favorId = sentences[sentence.seq]?.favorId ?? ''
    return { ...sentence, favorId, favor: favorId !== '' }
  })
  return { ocrText }
}
