import { buildEnv } from '@/common/build-env'
import { isDesktopApp } from '../../foundation/bridge'
import { storageKeys } from '../../foundation/storage-keys'
import { useUserStore } from '../../foundation/user-store'

/** Opens a page of the product's website, such as "/download", signed in as here. */
export async function openWebLink(path: string) {
  const address = buildEnv.WEB_URL + path
  window.open(address + (await loginFragment()))
}

async function loginFragment() {
  if (!isDesktopApp || !useUserStore().isLoggedIn) return ''
  try {
    const { encryptAuthPayload } = await import('./auth-payload')
    const payload = await encryptAuthPayload({
      session: localStorage.getItem(storageKeys.session),
      userInfo: localStorage.getItem(storageKeys.userInfo),
      accountType: localStorage.getItem(storageKeys.accountType),
    })
    return `#_auth=${payload}`
  } catch (error) {
    console.warn('The website opens without the login:', error)
    return ''
  }
}
