import { requiredEnv } from '@/common/build-env'
import { newId } from '@/common/new-id'
import { isDesktopApp } from '../bridge'
import { signVerifyDecrypt } from '../request'
import { store } from '../storage'
import { storageKeys } from '../storage-keys'
import { AccountAPI } from './account-api'

export type { AccountLogin, CodeCheck, CodeRequest } from './account-api'
export { AccountServiceError, AccountTransportError } from './errors'

let isReady = false
let deviceId: string | undefined

/** The account service's operations, set up with this client's identity at the first use. */
export function getAccountAPI() {
  if (isReady) return AccountAPI
  AccountAPI.initSDK({
    A: signVerifyDecrypt(requiredEnv('ACCOUNT_ACCESSKEY_ID')),
    B: signVerifyDecrypt(requiredEnv('ACCOUNT_ACCESSKEY_SECRET')),
    appid: requiredEnv('ACCOUNT_APPID'),
    baseUrl: requiredEnv('ACCOUNT_BASE_URL'),
    ...(isDesktopApp && { modelid: 'pc', devid: getDeviceID() }),
  })
  isReady = true
  return AccountAPI
}

/** The id of this installation, 32 hexadecimal digits. */
export function getDeviceID() {
  deviceId ??= storedDeviceId() ?? createDeviceId()
  return deviceId
}

function storedDeviceId() {
  try {
    return localStorage.getItem(storageKeys.deviceId) || undefined
  } catch {
    return undefined
  }
}

function createDeviceId() {
  const id = newId()
  // Without room for it the id lasts as long as the page.
  store(storageKeys.deviceId, id)
  return id
}
