import { beforeEach, expect, it, vi } from 'vitest'
import type { RequestOptions } from '../request'
import {
  createFavorRecord,
  deleteRecordApi,
  fetchFavorDetail,
  fetchFavorList,
  fetchRecordDetail,
  fetchRecordList,
} from './records'

const sent = vi.hoisted(() => [] as RequestOptions[])
const data = { title: null, meetingText: [{ attendeeI: null, textList: null, srcLang: 'en-US' }] }
vi.mock('../request', () => ({
  async request(options: RequestOptions) {
    sent.push(options)
    return { code: '000000', data }
  },
}))

beforeEach(() => {
  sent.length = 0
})

it.each([
  ['Web', 'text', undefined, 'webTextRecordList'],
  ['app', 'audio', undefined, 'webAudioRecordList'],
  ['web', 'all', undefined, 'webRecordList'],
  ['web', 'fyj_voice', undefined, 'webRecordList'],
  ['device', 'fyj_si_telecom', undefined, 'webFyjSiTelecomRecordList'],
  ['device', 'text', undefined, 'webFyjSessionRecordList'],
  ['device', 'fyj_voice', 'ai-simul', 'querySimulRecordList'],
  ['web', 'text', 'other', 'webTextRecordList'],
])('lists records of %s, %s, variant %s from %s', (platform, type, variant, path) => {
  fetchRecordList(platform, type, { pageSize: 15 }, { variant })
  expect(sent[0]?.url).toBe(`/business/v1/${path}`)
  expect(sent[0]).not.toHaveProperty('variant')
})

it('has its own paths for the favourites and details of AI interpretation', () => {
  const options = { variant: 'ai-simul' }
  fetchFavorList('web', 'simul', { pageSize: 15 }, options)
  fetchRecordDetail('web', 'simul', { recordId: 'a' }, options)
  fetchFavorDetail('web', 'simul', { favorId: 'a' }, options)
  expect(sent.map(({ url }) => url.split('/').at(-1))).toEqual([
    'webCallSimulFavorList',
    'querySimulRecordDetail',
    'querySimulFavorDetail',
  ])
})

it('leaves out what the service sends as null, however deep', async () => {
  const detail = await fetchRecordDetail('web', 'all', { recordId: 'a' })
  expect(detail.data).toStrictEqual({ meetingText: [{ srcLang: 'en-US' }] })
})

it('names the platform for AI interpretation unless the caller does', () => {
  fetchRecordList('web', 'text', { pageSize: 15 })
  deleteRecordApi('web', { recordIds: ['a'] }, { variant: 'ai-simul' })
  createFavorRecord(
    'device',
    { recordId: 'a' },
    { variant: 'ai-simul', headers: { 'x-platform': 'TV', 'x-more': '1' } },
  )
  expect(sent.map(({ headers }) => headers)).toEqual([
    undefined,
    { 'x-platform': 'Web' },
    { 'x-platform': 'TV', 'x-more': '1' },
  ])
  expect(sent[2]?.url).toBe('/business/v1/createFyjFavorRecord')
})
