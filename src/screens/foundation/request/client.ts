import type { Router } from 'vue-router'
import { getLang, useI18nMessageGlobal } from '../locales'
import { toast } from '../toast'
import { contentMd5, signatureHeaders } from './signature'
import { TransferError, transferText } from './transfer'

/** The body of every reply of the business API. */
export interface ApiReply<Data = unknown> {
  /** "000000" tells success; every other code is the caller's to judge. */
  code: string
  desc: string
  data: Data
}

/** A reply that holds one page of a list. */
export interface PagedReply<Entry = unknown> extends ApiReply<Entry[]> {
  total: number
  pageSize: number
  pageNumber: number
}

export interface RequestConfig {
  baseURL: string
  /** Milliseconds; 10000 when absent or 0. */
  timeout?: number
  auth: { magicName: string; accessKeyId: string; accessKeySecret: string }
  /** Read for every request; empty texts while nobody is signed in. */
  getUserInfo: () => {
    userid: string
    session: string
    accountType: string
    /** Whose the window's contents are, also after an expired login. */
    owner?: string
  }
  getRouter: () => Pick<Router, 'currentRoute' | 'push'> | undefined
  /** Route paths that stay open when the session has expired. */
  getWhiteList: () => readonly string[]
  onUnauthorized: () => void
}

export interface RequestOptions {
  /** Path below the base address. A query written after "?" is sent but not signed. */
  url: string
  method?: string
  data?: object
  params?: Record<string, string | number | boolean | null | undefined>
  headers?: Record<string, string>
  timeout?: number
  /** Receives the fraction of the body that has been sent, 0 to 1. */
  onUploadProgress?: (progress: number) => void
  signal?: AbortSignal
  /** Shows no toast when the network fails, for work that the user did not ask for. */
  quiet?: boolean
  /** The reply is the same for all users, so that it also counts when another one has followed. */
  forEveryone?: boolean
}

/** The service no longer knows the session that the request carried. */
export class SessionExpiredError extends Error {
  override name = 'SessionExpiredError'
}

const SESSION_EXPIRED = '999997'
const DEFAULT_TIMEOUT = 10_000

let configuration: RequestConfig | undefined

export function configureRequest(config: RequestConfig) {
  configuration = config
}

function requireConfiguration() {
  if (!configuration) {
    throw new Error('Request not configured. Call configureRequest() first.')
  }
  return configuration
}

/**
 * Raises an error at once, and sends nothing, before `configureRequest`. What comes back, or fails,
 * after the user has signed out or another one has followed ends as a cancelled request does.
 */
export function request<Reply extends ApiReply = ApiReply>(
  options: RequestOptions,
): Promise<Reply> {
  return dispatch(options, requireConfiguration()) as Promise<Reply>
}

export function requestWithAbort<Reply extends ApiReply = ApiReply>(options: RequestOptions) {
  const abortController = new AbortController()
  const signal = options.signal
    ? AbortSignal.any([options.signal, abortController.signal])
    : abortController.signal
  return { promise: request<Reply>({ ...options, signal }), abortController }
}

export function getRequestHeaders(): Record<string, string> {
  const { userid, session, accountType } = requireConfiguration().getUserInfo()
  const login: Record<string, string> = {}
  if (userid && session) {
    login['x-userid'] = userid
    login['x-session'] = session
    login['x-account-type'] = accountType
    if (accountType !== 'personal') login['x-workspace-type'] = 'enterprise'
  }
  return {
    ...login,
    'x-platform': 'Web',
    'x-language-code': getLang() === 'zh-cn' ? 'zh_CN' : 'en',
  }
}

export const generateTraceId = () => `${Date.now()}-${crypto.randomUUID()}`

export function generateAuthHeaders({
  method = 'get',
  url,
  params,
  data,
  headers = {},
}: RequestOptions) {
  const isForm = data instanceof FormData
  const { magicName, accessKeyId, accessKeySecret } = requireConfiguration().auth
  return signatureHeaders(
    {
      method,
      path: url.split('?', 1)[0] ?? '',
      query: encodeParams(params),
      contentMd5: data ? contentMd5(signedText(data).replaceAll('\n', '\r\n')) : '',
      contentType:
        headers['Content-Type'] ??
        headers['content-type'] ??
        (isForm ? 'multipart/form-data' : 'application/json'),
    },
    { scheme: magicName, accessKeyId, accessKeySecret },
  )
}

/**
 * What stands for the body in the signature. Of a form only the texts count, without their names;
 * browsers send every kind of line break in them as CR LF.
 */
function signedText(data: object) {
  if (!(data instanceof FormData)) return JSON.stringify(data)
  const texts = [...data.values()].filter(value => typeof value === 'string')
  return texts.join('').replace(/\r\n?/g, '\n')
}

function encodeParams(params: RequestOptions['params'] = {}) {
  const given = Object.entries(params).filter(([, value]) => value !== undefined && value !== null)
  return new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
}

async function dispatch(options: RequestOptions, config: RequestConfig) {
  // The caller may record a new login later in this very step: the headers must carry it.
  await Promise.resolve()

  const headers: Record<string, string> = {
    ...getRequestHeaders(),
    ...options.headers,
    'x-trace-id': generateTraceId(),
  }
  const session = headers['x-session'] ?? ''
  const signature = generateAuthHeaders({ ...options, headers })
  const reply = await send(options, config, { ...withoutContentType(headers), ...signature })
  if (reply.code === SESSION_EXPIRED) {
    endSession(session, config)
    throw new SessionExpiredError(
      useI18nMessageGlobal().globalLocaleMsg('auth.inValidateLoginWarn'),
    )
  }
  return reply
}

function withoutContentType(headers: Record<string, string>) {
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type'),
  )
}

async function send(
  options: RequestOptions,
  config: RequestConfig,
  headers: Record<string, string>,
) {
  const { data } = options
  const isForm = data instanceof FormData
  const { owner } = config.getUserInfo()
  try {
    const { status, text } = await transferText({
      method: options.method ?? 'get',
      url: fullUrl(config.baseURL, options),
      // A form's boundary is only known to the browser, which then writes this header itself.
      headers: isForm ? withoutContentType(headers) : headers,
      body: data && !isForm ? JSON.stringify(data) : data,
      timeout: options.timeout || config.timeout || DEFAULT_TIMEOUT,
      signal: options.signal,
      onUploadProgress: options.onUploadProgress,
    }).finally(() => {
      if (!owner || options.forEveryone || config.getUserInfo().owner === owner) return
      throw new TransferError('canceled', 'The user has gone')
    })
    return parseReply(text, status)
  } catch (error) {
    if (!options.quiet) warnOfNetworkFailure(error)
    throw error
  }
}

function fullUrl(baseURL: string, { url, params }: RequestOptions) {
  const query = encodeParams(params)
  const separator = url.includes('?') ? '&' : '?'
  return baseURL.replace(/\/+$/, '') + url + (query && separator + query)
}

function parseReply(text: string, status: number): ApiReply {
  try {
    const reply: unknown = JSON.parse(text)
    if (reply && typeof reply === 'object') return reply as ApiReply
  } catch {
    // Reported below, with everything else that is no reply of the service.
  }
  throw new TransferError('reply', 'The reply is not a record', status)
}

function warnOfNetworkFailure(error: unknown) {
  if (!(error instanceof TransferError)) return
  if (error.reason !== 'network' && error.reason !== 'timeout') return
  toast.error(useI18nMessageGlobal().globalLocaleMsg('common.networkErrorWarn'))
}

/** A late reply to a request of an earlier login must not end the present one. */
function endSession(session: string, config: RequestConfig) {
  if (session !== config.getUserInfo().session) return
  const router = config.getRouter()
  const path = router?.currentRoute.value.path
  if (path && !config.getWhiteList().includes(path)) setTimeout(() => router?.push('/'))
  if (session) config.onUnauthorized()
}
