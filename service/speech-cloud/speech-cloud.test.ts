/*
 * Runs the speech cloud end to end: HTTP calls for tokens and the catalogue, and sockets for
 * translation, detection and speech. One service is started and signed in to once, and the tests
 * share it. Requests go out through `exchange`, which yields the frames to be checked, while
 * `service.control` gives orders to the service and shows what it recorded. Tests read
 * `requests(...)[0]` as their own request, so they depend on the reset before each one.
 */
import { unzipSync } from 'fflate'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { speechCloudClient } from '../keys'
import { type Service, startService } from '../server'
import { testClient } from '../test-client'
import { envelopeOf, exchange, type Login, openSocket, translateParam } from './page-client'

let service: Service
let client: ReturnType<typeof testClient>
let login: Login

// Port 0 lets the system choose a free port. The client and the login both come from the running
// service, so it has to start first.
beforeAll(async () => {
  service = await startService({ port: 0 })
  client = testClient(service)
  login = service.control.accounts.signIn('13800000001')
})
afterAll(() => service.close())
beforeEach(() => service.control.reset())

/**
 * Has a body signed and then trades it for a token. `changeBody` acts after the signing, so a test
 * can send something other than what was signed.
 */
async function getToken(changeBody = (body: string) => body) {
  const timestamp = `${Date.now()}`
  const { appid, bizid } = speechCloudClient
  // The token service compares `appid`, `df` and `version` with fixed values and wants a timestamp
  // less than five minutes off.
  const base = { appid, version: '1.0', uid: '', df: bizid, timestamp }
  const body = JSON.stringify({ base, model: 'remote' })
  const { data } = await client.business('/business/v1/getWebSign', { timestamp, body })
  const headers = { Authorization: String(data), 'Content-Type': 'application/json' }
  const reply = await client.send('/auth/v1/token', {
    method: 'POST',
    headers,
    body: changeBody(body),
  })
  // A refusal has a `retcode` and a reason but no `accesstoken`, hence the optional field.
  return JSON.parse(reply.body.toString()) as { retcode: string; accesstoken?: string }
}

/**
 * `who` is a login or, for a signed-out user, the bare token.
 */
const translate = (t: string, param: object, who: Login | string = login) =>
  exchange(service, 'textTrans', JSON.stringify(envelopeOf(t, param, who)))

/** What a client shows after each frame of the large model. */
function shown(frames: { header: Record<string, unknown> }[]) {
  const segments: string[] = []
  return frames.map(({ header }) => {
    // Each frame replaces the segment in progress. The list is empty at the first frame, where the
    // index would be -1 without the `Math.max`.
    segments[Math.max(0, segments.length - 1)] = String(header.r)
    // An empty segment is opened so that the next frame adds to the text instead of replacing it:
    // "A" (false), "AB" (true), "C" (true) show as "A", "AB", "ABC".
    if (header.pgs === 'true' && segments.length > 0) segments.push('')
    return segments.join('')
  })
}

describe('tokens of signed-out users', () => {
  it('open the sockets until they expire', async () => {
    const { retcode, accesstoken = '' } = await getToken()
    expect(retcode).toBe('000000')
    const param = translateParam('en-US', 'cmn-Hans-CN')
    expect((await translate('Hello', param, accesstoken))[0]?.header.c).toBe('000000')

    service.control.speechCloud.expireTokens()
    // The token that has just worked is sent again, so its expiry alone accounts for the refusal.
    const [refusal] = await translate('Hello', param, accesstoken)
    expect(refusal?.header).toMatchObject({ c: '010005', l: true })
  })

  it('need the signature of the very body that is sent', async () => {
    // The added space leaves the JSON equal in content; only the signature over the exact text can
    // fail.
    expect((await getToken(body => `${body} `)).retcode).not.toBe('000000')
  })
})

describe('translation', () => {
  it('streams the large model in segments that join to the whole text', async () => {
    const text = 'Good morning! The weather is very good today. We go to the park.'
    const frames = await translate(text, translateParam('lang-Auto', 'cmn-Hans-CN', true))
    const texts = shown(frames)
    expect(texts.at(-1)).toBe('早上好！天气是很好今天。我们去公园。')
    // The steps of a segment are beginnings of the same text, so what is shown may grow or stay
    // but not shrink.
    expect(texts.every((one, place) => one.length >= (texts[place - 1]?.length ?? 0))).toBe(true)
    // Three sentences make three segments, and each is closed by exactly one frame.
    expect(frames.filter(({ header }) => header.pgs === 'true')).toHaveLength(3)
    // The first segment, 早上好！, is too short to grow in steps, so it is sent twice: first as
    // unfinished, then as closed.
    expect(frames[0]?.header).toMatchObject({
      t: 'its',
      d: 'Success',
      pgs: 'false',
      usellm: true,
      recoglangs: ['en-US'],
      l: false,
    })
  })

  it('repeats the whole text in each frame of the normal model', async () => {
    const param = translateParam('cmn-Hans-CN', 'en-US')
    const frames = await translate('你好。今天天气很好。', param)
    // Each frame holds everything so far, so a client simply shows the latest one.
    expect(frames.map(({ header }) => header.r)).toEqual([
      'Hello. ',
      'Hello. Today weather very good.',
    ])
    expect(frames.every(({ header }) => header.usellm === false && header.pgs !== 'true')).toBe(
      true,
    )
  })

  it('answers as the normal model where the large one lacks the languages', async () => {
    const [frame] = await translate('Hello', translateParam('en-US', 'sw-KE', true))
    // The large model was asked for, yet `usellm` reports the one that really answered.
    expect(frame?.header).toMatchObject({ c: '000000', usellm: false })
  })

  it('refuses languages that do not go together', async () => {
    // The refusal is thrown before any frame is made, so it comes as the first and last one.
    const [frame] = await translate('Hej', translateParam('da-DK', 'sw-KE'))
    expect(frame?.header).toMatchObject({ c: '020002', l: true })
  })

  it('follows a style as far as a gloss can', async () => {
    const concise = { styleInstruction: '简洁' }
    // The large model must be asked for, because the normal one ignores styles.
    const param = translateParam('cmn-Hans-CN', 'en-US', true, concise)
    expect(shown(await translate('天气非常好', param)).at(-1)).toBe('Weather good')
  })
})

type Changed = ReturnType<typeof envelopeOf> & Record<string, unknown>

describe('malformed requests', () => {
  // Returns a function, because the table below is built while tests are collected, before
  // `beforeAll` has set `login`. An edit that sets a field to undefined removes it, since
  // `JSON.stringify` leaves such fields out.
  const change = (edit: (envelope: Changed) => void) => () => {
    const param = translateParam('en-US', 'cmn-Hans-CN')
    const envelope: Changed = envelopeOf('Hello', param, login)
    edit(envelope)
    return JSON.stringify(envelope)
  }
  // Fields are merged one level deep: a nested record such as `logooninfo` or `llmparam` is
  // replaced whole.
  const base = (fields: object) => change(({ c }) => Object.assign(c.base, fields))
  const param = (fields: object) => change(({ c }) => Object.assign(c.param, fields))

  it.each<[string, () => string | Buffer]>([
    ['a framed request', () => Buffer.from('\0\0\0\x02{}')],
    ['no JSON', () => 'Hello'],
    ['no request id', change(envelope => Object.assign(envelope, { cid: undefined }))],
    ['a wrong type', change(envelope => Object.assign(envelope, { type: 'init' }))],
    ['a last-frame flag', change(envelope => Object.assign(envelope, { l: true }))],
    ['no text', change(envelope => Object.assign(envelope, { t: '' }))],
    ['a foreign access key', base({ accesskey: '00000000-0000-4000-8000-000000000000' })],
    [
      'a trace id with hyphens',
      base({ logooninfo: { session: '', traceid: crypto.randomUUID() } }),
    ],
    ['a user without session', base({ logooninfo: { session: '', traceid: traceid() } })],
    ['a session and a token', param({ token: 'token' })],
    ['a number as time', param({ timestamp: Date.now() })],
    ['a text as source', param({ source: 'en-US' })],
    ['an empty style', param({ styleInstruction: '' })],
    ['no model choice', param({ llmparam: {} })],
  ])('%s is refused', async (_, message) => {
    const frames = await exchange(service, 'textTrans', message())
    expect(frames).toHaveLength(1)
    expect(frames[0]?.header).toMatchObject({
      t: 'its',
      l: true,
      c: expect.stringMatching(/^0100/),
    })
    // The recorded reason shows that the service itself turned the request down.
    expect(service.control.speechCloud.requests('textTrans')[0]?.refused).toBeTruthy()
  })
})

/**
 * Declared after the table that calls it, which works because Vitest runs `describe` callbacks
 * once the module has loaded.
 */
const traceid = () => crypto.randomUUID().replaceAll('-', '')

it('detects the language of a text', async () => {
  const frames = await exchange(
    service,
    'langDetect',
    JSON.stringify(envelopeOf('今日は天気がいい', {}, login)),
  )
  // Matching against a list of one also checks that no second frame came.
  expect(frames.map(({ header }) => header)).toMatchObject([
    { t: 'langrecog', d: 'Success', recoglangs: ['ja-JP'], l: true },
  ])
})

it('speaks in frames that arrive while later ones are made', async () => {
  // The service insists on this codec and accepts only certain frame sizes, 106 among them.
  const param = {
    savetransrecord: false,
    extparam: {},
    lang: 'en-US',
    rescodec: { bit: 16, channels: 1, format: 'raw', framesize: 106, rate: 16_000 },
    speed: 50,
    voicename: 'john',
  }
  const text = 'This is a sentence that takes a while to say. This is another one of them.'
  const frames = await exchange(service, 'tts', JSON.stringify(envelopeOf(text, param, login)))
  const bytes = frames.reduce((sum, { payload }) => sum + payload.length, 0)
  // A sample takes two bytes, so 64,000 bytes would be exactly 2 seconds.
  expect(bytes / 2 / 16_000).toBeGreaterThan(2)
  // A frame holds at most a fifth of a second, so more than 2 seconds need more than ten frames.
  expect(frames.length).toBeGreaterThan(10)
  // With 50 ms before each further frame, ten gaps take about 500 ms; sound sent in one go would
  // arrive almost at once.
  expect(frames.at(-1)!.at - frames[0]!.at).toBeGreaterThan(200)
  // Takes one sample from each frame, the one at byte 100, so a payload needs at least 102 bytes.
  const loudest = Math.max(...frames.map(({ payload }) => Math.abs(payload.readInt16LE(100))))
  expect(loudest).toBeGreaterThan(500)
  expect(service.control.speechCloud.requests('tts')[0]?.audio).toBe(bytes)
})

describe('steering', () => {
  const param = translateParam('en-US', 'cmn-Hans-CN', true)

  it('orders codes, broken answers and detected languages', async () => {
    const { speechCloud } = service.control
    // Orders wait in line and each request uses up one, so the three requests below must keep this
    // order.
    speechCloud.reply('textTrans', { code: '000014' })
    speechCloud.reply('textTrans', { frames: 1, drop: true })
    speechCloud.reply('textTrans', { languages: ['xx-XX'] })
    expect((await translate('Hello', param))[0]?.header.c).toBe('000014')
    const broken = await translate('Hello', param)
    // The large model sends at least two frames for any sentence that comes first, so cutting
    // after one leaves an answer without its last frame.
    expect(broken.map(({ header }) => header.l)).toEqual([false])
    // Detected languages are reported only for an automatic source. The made-up code passes
    // because ordered languages skip the check of the language pair.
    const [frame] = await translate('Hello', translateParam('lang-Auto', 'cmn-Hans-CN'))
    expect(frame?.header.recoglangs).toEqual(['xx-XX'])
  })

  it('refuses connections', async () => {
    // This order is for the HTTP request that opens the socket, so the connection fails before any
    // message is sent.
    service.control.next('/text-translation', { status: 503 })
    await expect(openSocket(service, 'textTrans')).rejects.toThrow('503')
  })
})

it('publishes a newer catalogue than the packaged one', async () => {
  const asked = { sceneList: ['text'], product: 'web', version: 'v2' }
  const { data } = await client.business('/business/v1/checkTransConfig', asked)
  const { url } = (data as { text: { url: string } }).text
  // Only the path of the published address is used; the test client sends it to the service under
  // test.
  const zip = await client.send(new URL(url).pathname)
  const file = unzipSync(new Uint8Array(zip.body))['languages/ONLINE.JSON']
  const catalogue = JSON.parse(new TextDecoder().decode(file))
  expect(catalogue.ls.map(({ lc }: { lc: string }) => lc)).toContain('hr-HR')
})
