/*
 * Tests the endpoints for text records, ratings and settings against a running service that all
 * tests share. Before each test a user signs in with the next phone number, so records of earlier
 * tests don't turn up in the lists. The helpers send their calls as that user unless a test passes
 * another login.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { speechCloudClient } from '../keys'
import { type Service, startService } from '../server'
import { testClient } from '../test-client'

const endpoint = { platform: 'Web', sysid: 'default', sysver: 'default' }
const client = { bizId: speechCloudClient.bizid, endpoint }

const content = (srcText: string) => ({
  srcLang: ['lang-Auto'],
  recogLangs: ['en-US'],
  targetLang: 'cmn-Hans-CN',
  srcText,
  targetText: `${srcText} 译`,
})

interface Listed {
  recordId: string
  favorId: string
  srcText: string
}

let service: Service
let login: { userid: string; session: string }
/**
 * Counts up with each sign-in, so no two tests share a user.
 */
let phones = 13_900_000_000

beforeAll(async () => {
  service = await startService({ port: 0 })
})
afterAll(() => service.close())
beforeEach(() => {
  login = service.control.accounts.signIn(`${phones++}`)
})

async function call<T>(name: string, data: object, who = login) {
  const reply = await testClient(service).business(`/business/v1/${name}`, data, who)
  return { ...reply, data: reply.data as T }
}

/**
 * Sends the texts in reverse and turns the ids round again, so the ids come back in the order of
 * the arguments. The last argument ends up first in the history: after create('one', 'two') the
 * list starts with 'two'.
 */
async function create(...texts: string[]) {
  const records = texts.map(content).reverse()
  const { data } = await call<{ recordIds: string[] }>('webBatchCreateTextRecord', {
    ...client,
    records,
  })
  return data.recordIds.reverse()
}

/**
 * `more` is spread last, so a test can replace the page size or the platforms.
 */
const list = (more: object = {}, name = 'webTextRecordList') =>
  call<Listed[]>(name, { pageSize: 15, platform: ['Web'], ...more })

const textsOf = ({ data }: { data: Listed[] }) => data.map(({ srcText }) => srcText)

describe('text records', () => {
  it('belong to their user and take a retranslation in', async () => {
    const [first = ''] = await create('one', 'two')
    const changed = { ...content('one more'), recordId: first }
    // The history is sorted by the time of the last change, in milliseconds. Without the wait, the
    // change could fall into the same millisecond as the creation, and 'two' would stay in front.
    await new Promise(resolve => setTimeout(resolve, 2))
    expect((await call('webUpdateTextRecord', changed)).data).toEqual({ recordId: first })
    const listed = await list()
    expect(textsOf(listed)).toEqual(['one more', 'two'])
    expect(listed.data[0]).toMatchObject({ srcLang: 'lang-Auto', scene: 'text', favor: false })

    const other = service.control.accounts.signIn('13900000999')
    expect((await call('webTextRecordList', { pageSize: 15 }, other)).data).toEqual([])
    // Another user's record is answered with the same code as a record that is gone.
    expect((await call('webUpdateTextRecord', changed, other)).code).toBe('408011')
  })

  it('come page by page, and found by their words', async () => {
    const [, , third] = await create('a dog', 'a cat', 'two dogs', 'a bird')
    const page = await list({ pageSize: 2 })
    expect(textsOf(page)).toEqual(['a bird', 'two dogs'])
    expect(page).toMatchObject({ total: 4 })
    // `third` is the id of 'two dogs', the last record on the first page, so the list goes on with
    // 'a cat'.
    expect(textsOf(await list({ recordId: third }))).toEqual(['a cat', 'a dog'])
    expect(textsOf(await list({ searchKey: 'DOG' }))).toEqual(['two dogs', 'a dog'])
    expect(textsOf(await list({ platform: ['Android', 'IOS'] }))).toEqual([])
    expect(textsOf(await list({ createTimeStart: `${Date.now() + 1000}` }))).toEqual([])
    expect(textsOf(await list({}, 'webRecordList'))).toHaveLength(4)
    expect(textsOf(await list({}, 'webDocRecordList'))).toEqual([])
  })

  it('know their neighbours in the list that was searched', async () => {
    const [first, , third] = await create('a dog', 'a cat', 'two dogs')
    // The search leaves only 'two dogs' and 'a dog'. That makes `third` the direct neighbour of
    // `first`, although 'a cat' lies between them in the whole history, and nothing follows
    // `first`.
    const detail = await call('webTextRecordDetail', { recordId: first, searchKey: 'dog' })
    expect(detail.data).toMatchObject({
      preRecordId: third,
      nextRecordId: '',
      targetLangCN: 'Chinese',
    })
  })

  it('live on as favourites when the history is deleted', async () => {
    const [recordId = ''] = await create('kept')
    const { favorId } = (await call<{ favorId: string }>('createFavorRecord', { recordId })).data
    expect((await list()).data[0]).toMatchObject({ favor: true, favorId })

    // The record still has a favourite, so deleting it only hides it from the history. Once the
    // favourite is taken back below, nothing holds the record any longer and the library drops it.
    await call('deleteRecordById', { recordIds: [recordId] })
    expect(textsOf(await list())).toEqual([])
    expect(textsOf(await list({}, 'webTextFavorList'))).toEqual(['kept'])

    expect((await call('batchDeleteFavorRecord', { favorIds: [favorId] })).code).toBe('000000')
    expect(textsOf(await list({}, 'webTextFavorList'))).toEqual([])
  })

  it.each([
    ['deleteRecordById', { recordIds: ['gone'] }],
    ['createFavorRecord', { recordId: 'gone' }],
    ['batchDeleteFavorRecord', { favorIds: ['gone'] }],
    ['webTextRecordDetail', { recordId: 'gone' }],
  ])('%s says when a record is gone', async (name, data) => {
    expect((await call(name, data)).code).toBe('408011')
  })
})

it('revises a rating', async () => {
  const rating = {
    ...content('good'),
    feedbackId: null,
    deviceId: 'default',
    userId: login.userid,
    platform: 'web',
    industry: 'common',
    feedbackStatus: 1,
    feedbackType: '',
    feedback: '',
    suggestion: '',
  }
  // The null feedbackId asks for a new entry. The second call sends the id that came back and must
  // change that entry in place.
  const { feedbackId } = (await call<{ feedbackId: string }>('webTextFeedback', rating)).data
  const revised = await call('webTextFeedback', { ...rating, feedbackId, feedbackStatus: 2 })
  expect(revised.data).toEqual({ feedbackId })
  const kept = service.control.records.feedback().map(({ fields }) => fields.feedbackStatus)
  // A single value shows that the revision added no second entry. The list holds the ratings of
  // all users, so another test that rates something before this one would change the result.
  expect(kept).toEqual([2])
})

it('keeps settings, and leaves out those that were never made', async () => {
  const settings = [{ key: 'speed', value: '1.2' }]
  await call('user/updateSettings', { settings })
  // 'sex' was never saved, so the reply may hold 'speed' alone, without an empty entry for the
  // other key.
  const { data } = await call('user/querySettings', { settingKeys: ['speed', 'sex'] })
  expect(data).toEqual(settings)
})
