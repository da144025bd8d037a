import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '../server'
import { testClient } from '../test-client'

let service: Service
let login: { userid: string; session: string }

beforeAll(async () => {
  service = await startService({ port: 0 })
  login = service.control.accounts.signIn('13900000800')
  service.control.records.addSamples(login.userid)
})
afterAll(() => service.close())

interface Detail {
  recordId: string
  status: string
  sourceAudioUrl: string
  transResult: { res: { ps: { bg: number }[] }[] }
  srcPreviewUrl: string
  wordUrl: string
}

async function details(name: string, recordId: string) {
  const path = `/business/v1/${name}`
  const { data } = await testClient(service).business(path, { recordId }, login)
  return data as Detail
}

const fetchFile = (address: string, headers = {}) =>
  testClient(service).send(new URL(address).pathname, { headers })

it('plays a recording from any place, with captions that lie within it', async () => {
  const { sourceAudioUrl, transResult } = await details('querySimulRecordDetail', 'sample-3-2')
  const whole = await fetchFile(sourceAudioUrl)
  expect(whole.body.subarray(0, 4).toString()).toBe('RIFF')
  const starts = transResult.res.flatMap(({ ps }) => ps.map(({ bg }) => bg))
  expect(starts).toEqual(starts.toSorted((one, other) => one - other))
  expect(starts.at(-1)).toBeLessThan((whole.body.length - 44) / 32)

  for (const [range, from, to] of [
    ['bytes=0-1', 0, 2],
    ['bytes=1000-', 1000, undefined],
    ['bytes=-10', -10, undefined],
  ] as const) {
    const part = await fetchFile(sourceAudioUrl, { Range: range })
    expect(part.status).toBe(206)
    expect(part.body.equals(whole.body.subarray(from, to))).toBe(true)
  }
  const beyond = await fetchFile(sourceAudioUrl, { Range: `bytes=${whole.body.length}-` })
  expect(beyond.status).toBe(416)
})

it('puts the newest recording together while somebody waits', async () => {
  expect(await details('webSimulRecordDetail', 'sample-2-0')).toMatchObject({
    status: 'PROCESSING',
  })
  await service.control.records.pass(10_000)
  const { status, sourceAudioUrl } = await details('webSimulRecordDetail', 'sample-2-0')
  expect(status).toBe('COMPLETE')
  expect((await fetchFile(sourceAudioUrl)).status).toBe(200)
})

it('holds translated documents as files', async () => {
  const { srcPreviewUrl, wordUrl } = await details('webDocRecordDetail', 'sample-1-0')
  expect((await fetchFile(srcPreviewUrl)).body.subarray(0, 5).toString()).toBe('%PDF-')
  expect((await fetchFile(wordUrl)).body.subarray(0, 2).toString()).toBe('PK')
})
