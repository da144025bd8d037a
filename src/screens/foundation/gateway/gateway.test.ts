// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { sealText } from '../request/envelope'
import { KongAPI } from '.'

interface Answer {
  status?: number
  text?: string
  headers?: Record<string, string>
  event?: 'ontimeout'
}

let answer: Answer
let sent: { method: string; url: string; headers: Record<string, string>; body: unknown }

/**
 * Stands in for XMLHttpRequest: it notes in `sent` what goes out and replies with whatever
 * `answer` holds when `send` is called.
 */
class FakeTransfer {
  status = 0
  responseText = ''
  upload = {}
  onload?: (event: object) => void
  ontimeout?: (event: object) => void

  open(method: string, url: string) {
    // Each request starts a new record, so the expectations see only the latest one.
    sent = { method, url, headers: {}, body: undefined }
  }
  setRequestHeader(name: string, value: string) {
    // Lower case lets the expectations ignore how the sender spelled a name.
    sent.headers[name.toLowerCase()] = value
  }
  getResponseHeader(name: string) {
    // Unlike a browser, this compares names exactly, so an answer must spell its headers as the
    // gateway asks for them.
    return answer.headers?.[name] ?? null
  }
  send(body: unknown) {
    sent.body = body
    // A transfer that ends in an event has no status, hence 0 unless the answer gives one.
    this.status = answer.status ?? (answer.event ? 0 : 200)
    this.responseText = answer.text ?? '{"code":"000000"}'
    this[answer.event ?? 'onload']?.({})
  }
}

const SECRET = 'gateway-secret-for-tests'
const onUnauthorized = vi.fn()
const push = vi.fn()

beforeEach(() => {
  vi.stubGlobal('XMLHttpRequest', FakeTransfer)
  vi.clearAllMocks()
  localStorage.clear()
  localStorage.setItem('morv_user_session', 's-1')
  localStorage.setItem('morv_user_info', '{"userid":"u-1"}')
  answer = {}
  // The gateway keeps its switches, method and headers in module variables, which outlive a test.
  // `KongAPI.get`, for one, leaves GET behind for later calls.
  KongAPI.setSecret(false)
  KongAPI.setRequestGZip(false)
  KongAPI.setAjaxParams({ method: 'POST' })
  KongAPI.initSDK({
    secretParams: { AccessKeyId: 'id', AccessKeySecret: SECRET },
    httpParams: { baseUrl: 'https://localhost' },
    headerParams: {
      magicName: 'Gate',
      contentType: 'application/json',
      queryString: '',
      signedHeaders: '',
      canonicalizedHeaders: '',
    },
    // The present path is not on the white list below, so a lost login has to lead to "/".
    getRouter: () => ({ currentRoute: { value: { path: '/data-center' } }, push }) as never,
    getWhiteList: () => ['/'],
    onUnauthorized,
  })
})

it('names the login, and keeps headers until they are removed', async () => {
  KongAPI.addRequestHeader({ 'X-Trace': '7' })
  expect(await KongAPI.request('/a', { n: 1 })).toMatchObject({ httpStatusCode: 200 })
  expect(sent).toMatchObject({ method: 'POST', url: 'https://localhost/a', body: '{"n":1}' })
  expect(sent.headers).toMatchObject({
    authorization: expect.stringMatching(/^Gate id:/),
    'x-auth-token': 's-1',
    'x-auth-user': 'u-1',
    'x-trace': '7',
  })
  // The removal only waits in a list here; the next request carries it out.
  KongAPI.removeRequestHeader('x-trace')
  await KongAPI.get('/a?b=1', { q: 'x y' })
  // The path has a query already, so the parameters follow after "&", and the space becomes "+".
  expect(sent).toMatchObject({ method: 'GET', url: 'https://localhost/a?b=1&q=x+y' })
  expect(sent.headers).not.toHaveProperty('x-trace')
})

it('finds the token of a login in its headers or anywhere in its body', async () => {
  const login = '/user/trans-manager/login'
  // The token lies two levels deep, beside a number that the search must pass over.
  answer = { text: '{"code":"000000","data":{"n":1,"user":{"session":"s-2"}}}' }
  await KongAPI.request(login)
  expect(sent.headers).not.toHaveProperty('x-auth-token')
  expect(localStorage.getItem('X-Auth-Token')).toBe('s-2')
  answer.headers = { 'X-Auth-Token': 's-3' }
  // The body still offers s-2, so s-3 shows that the header goes first.
  await KongAPI.request(login)
  expect(localStorage.getItem('X-Auth-Token')).toBe('s-3')
})

it('enciphers and compresses where wanted', async () => {
  KongAPI.setSecret(true)
  answer = { text: sealText('{"code":"000000","data":"好"}', SECRET) }
  expect(await KongAPI.request('/a', { n: 1 })).toMatchObject({ data: '好' })
  expect(sent.body).toBe(sealText('{"n":1}', SECRET))
  expect(sent.headers['x-ca-version']).toBe('1.1')

  KongAPI.setSecret(false)
  KongAPI.setRequestGZip(true)
  answer = {}
  await KongAPI.request('/a', { n: 1 })
  expect(sent.headers['content-encoding']).toBe('gzip')
  const bytes = new Uint8Array(await (sent.body as Blob).arrayBuffer())
  // A gzip stream begins with these two bytes.
  expect([...bytes.subarray(0, 2)]).toEqual([0x1f, 0x8b])
})

// A 201 rejects with the reply itself, its own fields included; the other two reject with an error
// that carries a status or a reason.
it.each<[string, Answer, object]>([
  ['another status of success', { status: 201, text: '{"n":1}' }, { n: 1, httpStatusCode: 201 }],
  ['silence', { event: 'ontimeout' }, { httpStatusCode: 408 }],
  ['what is no record', { text: '<html>' }, { reason: 'reply' }],
])('fails at %s', async (_, given, error) => {
  answer = given
  await expect(KongAPI.request('/a')).rejects.toMatchObject(error)
})

it('ends a lost login, but not one that began meanwhile', async () => {
  answer = { status: 401, text: '{"code":"600005"}' }
  // The request reads session s-1 before it first waits, so the change to s-2 on the next line
  // comes too late for it. Its failure then names a session that is no longer the stored one.
  const late = KongAPI.request('/a')
  localStorage.setItem('morv_user_session', 's-2')
  await expect(late).rejects.toMatchObject({ code: '600005' })
  expect(onUnauthorized).not.toHaveBeenCalled()

  // This one is sent with s-2, which is still stored when it fails, so the login ends.
  await expect(KongAPI.request('/a')).rejects.toMatchObject({ code: '600005' })
  expect(onUnauthorized).toHaveBeenCalled()
  expect(push).toHaveBeenCalledWith('/')
})
