/*
 * Checks the account client from the outside, with a fake transfer in place of `XMLHttpRequest`. A
 * test sets through `call` what the next request meets; the fake records the request in `sent` and
 * answers at once. The cases cover reading an enciphered reply, the exact form of what is sent,
 * and the sorting of failures into refusals and transport errors.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AccountServiceError, AccountTransportError } from './errors'
import { HttpAPI } from './http-api'

/** What the next call meets: a reply, or the name of the event that ends the transfer. */
let next: { status?: number; text?: string } | 'error' | 'timeout'
let sent: { url: string; body: string; headers: Record<string, string> }

/**
 * Has just the members that these tests need. It calls the handlers from within `send`, so the
 * client must have set them before.
 */
class FakeTransfer {
  status = 0
  responseText = ''
  upload = {}
  onload?: (event: object) => void
  onerror?: (event: object) => void
  ontimeout?: (event: object) => void

  open(_method: string, url: string) {
    sent = { url, body: '', headers: {} }
  }

  setRequestHeader(name: string, value: string) {
    sent.headers[name] = value
  }

  send(body: string) {
    sent.body = body
    // 'timeout' calls `ontimeout` and leaves the status at 0, so the 408 expected below has to
    // come from the client.
    if (typeof next === 'string') return this[`on${next}`]?.({})
    this.status = next.status ?? 200
    this.responseText = next.text ?? ''
    this.onload?.({})
  }
}

beforeEach(() => {
  HttpAPI.setLocalXHR(FakeTransfer as unknown as new () => XMLHttpRequest)
  vi.stubGlobal('navigator', { userAgent: 'Test' })
  HttpAPI.initSDK({
    A: 'local-account-key-01',
    B: 'local-account-secret-for-development-0001',
    appid: 'LOCALACC',
    baseUrl: 'https://localhost/account',
    modelid: 'pc',
    devid: 'd',
  })
})

const call = (answer: typeof next) => {
  next = answer
  // A rejection becomes the result, so that replies and errors are examined in the same way.
  return HttpAPI.request('/userinfo/query/baseInfo', { session: '会话' }).catch(error => error)
}

it('reads an enciphered reply', async () => {
  // {"code":"000000","desc":"好","data":{"n":1}}, enciphered with other tools.
  const text = 'VyoEjFEwGXlj0zVGN8H9kORPJ7f5e80ygozxxcjkJgcxr5Z7wk82p2GygbjpbPqn'
  expect(await call({ text })).toEqual({ code: '000000', desc: '好', data: { n: 1 } })
})

it('seals, digests and signs what it sends', async () => {
  // The expected body, digest and signature are fixed text, so the time and the random identifier
  // must be fixed as well.
  vi.useFakeTimers({ now: Date.parse('2025-03-03T08:09:10Z') })
  vi.spyOn(crypto, 'randomUUID').mockReturnValue('01234567-89ab-4def-8123-456789abcdef')
  // The failure does not matter: the fake has recorded the request before it reports the error.
  await call('error')
  vi.useRealTimers()
  vi.restoreAllMocks()
  expect(sent).toMatchObject({
    url: 'https://localhost/account/userinfo/query/baseInfo',
    body: '07BHfBXZapT7K629rq0bvVuDix9NYVscMV3kd9s4kJ5GUGMk4G0nSpsjbtm7ddzumgwhRygCg6HorN6G+hbiBd8AiI8kJqILqJssmH6r5gkeDx+XkEQKusdxqlrXfTzn4abCa44/pW1eA7o0xbYQF4s00cJzD8TNTN7F3XFosi2fp1BU67Aw1JZLSRdHuCecqsJ1R4PFrz1w9Xegcj/reJw33rt4ptMhOkMi6RFQQyo=',
    headers: {
      Authorization: 'account local-account-key-01:StJqGmoppzCmJmfCqAmGk9xrWXM=',
      'Content-MD5': 'Xh3dYEPuAanJ3bHA5a1ikw==',
    },
  })
})

// The first code is in the table of tips; the second is not and falls back to the service's
// description.
it.each([
  ['410101', '退出失败'],
  ['210105', 'the words of the service'],
])('gives the refusal %s words for the user', async (code, friendlyDesc) => {
  // Plain JSON here, where the first test had an enciphered text: the client has to read both.
  const text = JSON.stringify({ code, desc: 'the words of the service', data: null })
  const error = await call({ text })
  expect(error).toBeInstanceOf(AccountServiceError)
  expect(error).toMatchObject({ code, friendlyDesc, httpStatusCode: 200 })
})

// The last two come with status 200 and still count as transport errors, because there is no code
// in them to judge by.
it.each([
  ['a lost connection', 'error', 0],
  ['silence', 'timeout', 408],
  ['a failing server', { status: 502 }, 502],
  ['a page of somebody else', { text: '<html>' }, 200],
  ['a record without a code', { text: '{"data":1}' }, 200],
] as const)('tells %s from a refusal', async (_, answer, status) => {
  const error = await call(answer)
  expect(error).toBeInstanceOf(AccountTransportError)
  expect(error).toMatchObject({ statusCode: status, httpStatusCode: status })
  // Whoever looks for a `code` must not take a failed transfer for a refusal.
  expect(error).not.toHaveProperty('code')
})
