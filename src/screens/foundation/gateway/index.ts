/*
 * Sends signed requests to the gateway and turns the answers into records. A call builds its body,
 * enciphers it if wanted, signs it, adds the login, compresses it and hands it to `transferText`;
 * `read` then opens the answer and stores a token found in it, while `judgeFailure` handles failed
 * transfers. Settings, switches and headers are module variables shared by all callers, so a
 * change made for one call holds for the later ones. `initSDK` has to come before the first
 * request.
 */
import type { Router } from 'vue-router'
import { storedLogin } from '../login/stored-login'
import { openText, sealText } from '../request/envelope'
import { contentMd5, signatureHeaders } from '../request/signature'
import { TransferError, type Transferred, transferText } from '../request/transfer'
import { store } from '../storage'
import { findToken } from './reply-token'

export interface GatewaySettings {
  secretParams: { AccessKeyId: string; AccessKeySecret: string }
  httpParams: { baseUrl: string }
  /** What enters the signature besides the request itself. */
  headerParams: {
    /** Scheme word of the Authorization header. */
    magicName: string
    contentType: string
    queryString: string
    signedHeaders: string
    canonicalizedHeaders: string
  }
  baseParams?: Record<string, unknown>
  getRouter?: () => Pick<Router, 'currentRoute' | 'push'> | undefined
  /**
   * Paths on which the user may stay when the login is lost.
   */
  getWhiteList?: () => readonly string[]
  onUnauthorized?: () => void
}

export interface AjaxSettings {
  method: string
  /** Milliseconds; 0 waits for ever. */
  timeout: number
}

type Params = Record<string, unknown>

/** What the service answered, with the status and the transfer that brought it. */
export type GatewayReply = Record<string, unknown> & {
  httpStatusCode: number
  transfer: XMLHttpRequest
}

const TOKEN_KEY = 'X-Auth-Token'
const LOGIN_PATH = '/user/trans-manager/login'
const SESSION_LOST = '600005'

let settings: GatewaySettings | undefined
let baseUrl = ''
let ajax: AjaxSettings = { method: 'POST', timeout: 30_000 }
let isDebugging = false
let isSecret = false
let isGZip = false
/** Sent with every call; what one call adds stays for the later ones. */
const headers = new Headers()
const userHeaders = new Headers()
/**
 * Names wait here until the next request, which drops them from both header sets.
 */
let removals: string[] = []

function merge(target: Headers, more: Record<string, string> | Headers) {
  // `set` replaces a header of the same name, whatever its case, so repeated merging adds no
  // duplicates.
  for (const [name, value] of new Headers(more)) target.set(name, value)
}

function requireSettings() {
  const { AccessKeyId, AccessKeySecret } = settings?.secretParams ?? {}
  // `initSDK` merely logs a missing key, so this is where it stops a request.
  if (!settings || !AccessKeyId || !AccessKeySecret) {
    throw new Error('KongAPI has no access key: call initSDK first')
  }
  return settings
}

async function request(
  path: string,
  parameters?: Params,
  ownHeaders?: Record<string, string>,
  options: { baseUrl?: string } = {},
): Promise<GatewayReply> {
  const sdk = requireSettings()
  const { timeout } = ajax
  // Method and switches are read before the first wait, so overlapping `get` and `post` calls each
  // keep their own method.
  const method = ajax.method.toUpperCase()
  const secret = isSecret ? sdk.secretParams.AccessKeySecret : undefined
  // The parameters of a GET go into the address, so its body is empty.
  const plain = parameters && method !== 'GET' ? JSON.stringify(parameters) : ''
  const body = secret ? sealText(plain, secret) : plain

  // The signature covers the body as enciphered but not yet compressed. Removals come after
  // signing, so they can drop a signature header too, and before the merge, so a header given with
  // this very call survives.
  sign(sdk, method, path, body)
  for (const name of removals) {
    userHeaders.delete(name)
    headers.delete(name)
  }
  removals = []
  // Headers given with the call take the place of `userHeaders` in this merge; those merged by
  // earlier calls remain in `headers`.
  merge(headers, ownHeaders ?? userHeaders)

  // A login request goes out without the stored session. The value is kept so that a failure can
  // be matched with the session it was sent under.
  const login = path.includes(LOGIN_PATH) ? {} : loginHeaders()
  const sent = { ...Object.fromEntries(headers), ...login }
  const url = withQuery((options.baseUrl ?? baseUrl) + path, queryOf(method, body, parameters))
  const hasBody = method !== 'GET' && method !== 'DELETE'
  const wire = hasBody && isGZip ? await compress(body) : body
  try {
    const transferred = await transferText({
      method,
      url,
      headers: sent,
      body: hasBody ? wire : undefined,
      timeout,
    })
    if (isDebugging) console.log(`${method} ${path}: ${transferred.status}`)
    return read(path, transferred, secret)
  } catch (error) {
    // A reply thrown for its status is no TransferError and passes on unchanged.
    if (error instanceof TransferError) judgeFailure(error, sdk, login[TOKEN_KEY])
    throw error
  }
}

function sign(sdk: GatewaySettings, method: string, path: string, body: string) {
  const { magicName, queryString, contentType, ...more } = sdk.headerParams
  const { AccessKeyId: accessKeyId, AccessKeySecret: accessKeySecret } = sdk.secretParams
  merge(
    headers,
    signatureHeaders(
      { method, path, query: queryString, contentMd5: contentMd5(body), contentType, ...more },
      { scheme: magicName, accessKeyId, accessKeySecret },
    ),
  )
  // `headers` outlives the call, so what an earlier call with other switches left there has to be
  // deleted.
  if (!isSecret) headers.delete('X-Ca-Version')
  if (isGZip) headers.set('Content-Encoding', 'gzip')
  else headers.delete('Content-Encoding')
}

function loginHeaders(): Record<string, string> {
  const { session, userid } = storedLogin
  if (!session) return {}
  return { [TOKEN_KEY]: session, ...(userid && { 'X-Auth-User': userid }) }
}

function queryOf(method: string, body: string, parameters: Params = {}) {
  // The whole JSON text becomes the query, without a parameter name.
  if (method === 'DELETE') return encodeURIComponent(body)
  if (method !== 'GET') return ''
  // Undefined values are left out, but null is sent as the word "null".
  const given = Object.entries(parameters).filter(([, value]) => value !== undefined)
  return new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
}

const withQuery = (url: string, query: string) =>
  query ? `${url}${url.includes('?') ? '&' : '?'}${query}` : url

const compress = (text: string) =>
  new Response(new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))).blob()

function read(path: string, { status, text, transfer }: Transferred, secret?: string) {
  const content = parse(secret ? openText(text, secret) : text)
  if (!content) throw new TransferError('reply', 'The reply is not a record', status)
  // The status and transfer come last, so they win over fields of the same name in the reply.
  const reply = { ...content, httpStatusCode: status, transfer }
  const token =
    transfer.getResponseHeader(TOKEN_KEY) ||
    (path.includes(LOGIN_PATH) ? findToken(content) : undefined)
  // Stored before the status is checked, so a token counts even in a reply that is then thrown.
  if (token) store(TOKEN_KEY, token)
  if (status !== 200) throw reply
  return reply
}

function parse(text: string): Record<string, unknown> | undefined {
  try {
    const content: unknown = JSON.parse(text)
    // `typeof null` is "object" too, hence the first test; an array passes.
    if (content && typeof content === 'object') return content as Record<string, unknown>
  } catch {
    // Answered like every other text that is no record.
  }
  return undefined
}

/** Completes the error with what the caller may ask, and ends a login that the service has lost. */
function judgeFailure(error: TransferError, sdk: GatewaySettings, session?: string) {
  // No status arrives when time runs out, so the caller gets 408 instead.
  const httpStatusCode = error.reason === 'timeout' ? 408 : error.status
  const text = error.transfer?.responseText ?? ''
  const code = parse(openText(text, sdk.secretParams.AccessKeySecret))?.code
  Object.assign(error, { httpStatusCode, code })
  // A late reply to a request of an earlier login must not end the present one.
  const isCurrent = (session ?? null) === storedLogin.session
  if (code === SESSION_LOST && isCurrent) endLogin(sdk)
}

function endLogin({ getRouter, getWhiteList, onUnauthorized }: GatewaySettings) {
  console.log('Auth invalid, clearing local auth')
  localStorage.removeItem(TOKEN_KEY)
  const router = getRouter?.()
  const path = router?.currentRoute.value.path
  // Without a router, or on a listed path, the page stays and only the callback runs.
  if (path && !getWhiteList?.().includes(path)) void router.push('/')
  onUnauthorized?.()
}

/** Calls of services behind the gateway: signed, and where wanted enciphered and compressed. */
export const KongAPI = {
  initSDK(given?: GatewaySettings) {
    if (!given) return console.log('请设置initSDK(params)方法参数: params')
    if (!given.secretParams.AccessKeyId) console.log('请设置AccessKeyId')
    if (!given.secretParams.AccessKeySecret) console.log('请设置AccessKeySecret')
    // Taken even when a key is missing. The base address replaces one set by `initUrl`, so that
    // call has to come later.
    settings = given
    baseUrl = given.httpParams.baseUrl
  },
  initUrl(address: string) {
    baseUrl = address
  },
  setDebug(flag: boolean) {
    isDebugging = flag
    if (flag) console.log('当前处于Debug模式')
  },
  setSecret(flag: boolean) {
    isSecret = flag
  },
  setRequestGZip(flag: boolean) {
    isGZip = flag
  },
  setAjaxParams(more: { method?: string; timeout?: number | string }) {
    // "5000" and 5000 both give 5000; text without a leading number, or no timeout at all, keeps
    // the present one.
    const timeout = Number.parseInt(String(more.timeout), 10) || ajax.timeout
    ajax = { method: more.method ?? ajax.method, timeout }
  },
  // A copy, so changes to it don't reach the settings.
  getAjaxConfig: () => ({ ...ajax }),
  addRequestHeader: (more: Record<string, string>) => merge(userHeaders, more),
  removeRequestHeader(name: string) {
    removals.push(name)
  },
  request,
  /** Later calls of `request` keep the method. */
  get(...call: Parameters<typeof request>) {
    ajax = { ...ajax, method: 'GET' }
    return request(...call)
  },
  post(...call: Parameters<typeof request>) {
    ajax = { ...ajax, method: 'POST' }
    return request(...call)
  },
}

/** Where future callers of every page find it. */
Object.assign(globalThis, { KongAPI })
