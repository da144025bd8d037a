import { requiredEnv } from '@/common/build-env'
import { SUCCESS } from '@/common/speech-cloud-frame'
import type { ApiReply } from '../request'
import { openText, sealText } from '../request/envelope'
import { contentMd5, signatureHeaders } from '../request/signature'
import { type TransferConstructor, TransferError, transferText } from '../request/transfer'
import { AccountServiceError, AccountTransportError } from './errors'
import { commonUtil } from './log'

export interface SdkSettings {
  /** Access key id. */
  A: string
  /** Access key secret; its first 16 characters are also the key of every envelope. */
  B: string
  appid: string
  baseUrl?: string
  /** The kind of client: "pc" for the desktop application, "Web" in a plain browser. */
  modelid?: string
  devid?: string
}

type Method = 'GET' | 'POST'

const VERSION = '1.1'

const { Log } = commonUtil

let settings: Required<SdkSettings> | 'uninitialized' | 'unusable' = 'uninitialized'
let timeout = 30_000
let ajaxMethod: Method = 'POST'
let LocalTransfer: TransferConstructor | undefined

function initSDK(given: SdkSettings) {
  if (!given.A) Log('请设置aesParams参数1')
  if (!given.B) Log('请设置aesParams参数2')
  if (!given.appid) Log('请设置httpParams中的appId')
  if (!given.A || !given.B || !given.appid) {
    settings = 'unusable'
    return
  }
  const baseUrl = given.baseUrl || requiredEnv('ACCOUNT_BASE_URL')
  settings = { modelid: 'Web', devid: 'web', ...given, baseUrl }
}

function requireSettings() {
  if (settings === 'uninitialized') throw new Error('请求数据失败,原因：SDK未初始化')
  if (settings === 'unusable') throw new Error('SDK初始化失败,原因：SDK参数异常')
  return settings
}

function seal(param: object, sdk: Required<SdkSettings>) {
  const envelope = {
    base: {
      appid: sdk.appid,
      modelid: sdk.modelid,
      version: VERSION,
      devid: sdk.devid,
      traceid: crypto.randomUUID(),
      ua: navigator.userAgent || 'Web',
    },
    param,
  }
  return sealText(JSON.stringify(envelope), sdk.B)
}

/** One enciphered and signed call; its parameters are those of the moment of the call. */
async function request<Data = unknown>(path: string, param: object): Promise<ApiReply<Data>> {
  const sdk = requireSettings()
  const body = seal(param, sdk)
  const headers = signatureHeaders(
    {
      method: 'POST',
      path,
      query: '',
      contentMd5: contentMd5(body),
      contentType: 'application/json',
    },
    { scheme: 'account', accessKeyId: sdk.A, accessKeySecret: sdk.B },
  )
  return exchange<Data>(sdk, 'POST', path, headers, body)
}

/** A plain call without envelope and signature. */
async function ajax<Data = unknown>(path: string, data: object): Promise<ApiReply<Data>> {
  const body = ajaxMethod === 'GET' ? undefined : JSON.stringify(data)
  const headers = { 'Content-Type': 'application/json' }
  return exchange<Data>(requireSettings(), ajaxMethod, path, headers, body)
}

async function exchange<Data>(
  sdk: Required<SdkSettings>,
  method: Method,
  path: string,
  headers: Record<string, string>,
  body?: string,
) {
  Log(`${method} ${path}`)
  const url = sdk.baseUrl.replace(/\/+$/, '') + path
  const transfer = transferText({ method, url, headers, body, timeout, Transfer: LocalTransfer })
  const { status, text } = await transfer.catch(failure => {
    throw transportError(failure)
  })
  const reply = parseReply<Data>(openText(text, sdk.B), status)
  Log(`${path}: ${reply.code}`)
  if (reply.code !== SUCCESS) throw new AccountServiceError(reply, status)
  return reply
}

function transportError(failure: unknown) {
  if (!(failure instanceof TransferError)) return failure
  const status = failure.reason === 'timeout' ? 408 : failure.status
  return new AccountTransportError(failure.message, status, failure.event, failure.transfer)
}

function parseReply<Data>(text: string, status: number) {
  try {
    const reply = JSON.parse(text) as ApiReply<Data> | null
    if (typeof reply?.code === 'string') return reply
  } catch {
    // Reported below, with everything else that is no reply of the service.
  }
  throw new AccountTransportError('The account service sent no usable reply', status)
}

function setRequestParams(params: { timeout?: number; method?: string }) {
  if (params.timeout !== undefined) {
    if (params.timeout < 1) Log('超时时长必须为大于0')
    else timeout = params.timeout
  }
  if (params.method === 'GET' || params.method === 'POST') ajaxMethod = params.method
}

/** For pages without a transfer object of their own. */
function setLocalXHR(Transfer: TransferConstructor) {
  LocalTransfer = Transfer
}

export const HttpAPI = {
  initSDK,
  request,
  ajax,
  enableDebug: commonUtil.setDebug,
  setRequestParams,
  setLocalXHR,
  commonUtil,
}
