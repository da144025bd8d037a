import { buildEnv } from '@/common/build-env'
import { aiPlatformConfig } from '@/common/speech-cloud-config'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { request } from '../request'
import { store } from '../storage'
import { useUserStore } from '../user-store'

const TOKEN_KEY = 'ai-platform-auth-token'
const STORAGE_TIME_KEY = 'ai-platform-auth-token-storage-time'
/** Seconds. */
const EXPIRE_TIME = 7200
const BUFFER_TIME = 1800
const ATTEMPTS = 4
const TIMEOUT = 10_000

/**
 * The token that stands for the login of a signed-out user in the speech cloud's requests. Empty when
 * none can be had: the request goes without one, and tells the user if it fails.
 */
export async function getAIAuthToken() {
  const token = localStorage.getItem(TOKEN_KEY)
  const storedAt = Number.parseInt(localStorage.getItem(STORAGE_TIME_KEY) ?? '', 10) || 0
  const age = Date.now() - storedAt
  if (!token || age > EXPIRE_TIME * 1000) return renewToken()
  if (age > (EXPIRE_TIME - BUFFER_TIME) * 1000) void renewToken()
  return token
}

/** Takes a token that a service has refused out of use. Answers whether there is another one. */
export async function replaceAIAuthToken(refused: string) {
  if (!refused) return false
  // Another request may have replaced it already.
  if (localStorage.getItem(TOKEN_KEY) === refused) localStorage.removeItem(TOKEN_KEY)
  return Boolean(await getAIAuthToken())
}

async function renewToken() {
  const start = performance.now()
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    try {
      const token = await fetchToken()
      if (store(TOKEN_KEY, token)) store(STORAGE_TIME_KEY, `${Date.now()}`)
      return token
    } catch (error) {
      console.warn('No visitor token:', error)
    }
    // A service that is silent once will be silent again, and somebody waits.
    if (performance.now() - start >= TIMEOUT) break
  }
  return ''
}

async function fetchToken() {
  const timestamp = `${Date.now()}`
  // The service checks the signature against these very bytes.
  const body = JSON.stringify({
    base: {
      appid: buildEnv.AI_PLATFORM_APPID,
      version: '1.0',
      uid: useUserStore().userInfo?.userid ?? '',
      df: buildEnv.AI_PLATFORM_BIZID,
      timestamp,
    },
    model: 'remote',
  })
  const { method, path } = aiPlatformConfig.auth
  const response = await fetch(buildEnv.AI_AUTH_SERVICE_URL + path, {
    method,
    headers: {
      'Content-Type': 'application/json',
      Authorization: await getAISignature(timestamp, body),
    },
    body,
    signal: AbortSignal.timeout(TIMEOUT),
  })
  const reply: { retcode?: unknown; accesstoken?: unknown } = await response.json()
  const { retcode, accesstoken } = reply
  if (retcode !== SUCCESS || typeof accesstoken !== 'string' || !accesstoken) {
    throw new Error(`The token service answered ${retcode}`)
  }
  return accesstoken
}

async function getAISignature(timestamp: string, body: string) {
  const { code, data } = await request({
    url: '/business/v1/getWebSign',
    method: 'post',
    data: { timestamp, body },
    quiet: true,
  })
  if (typeof data !== 'string' || !data) throw new Error(`No signature: ${code}`)
  return data
}
