import './theme/index.css'
import { createPinia } from 'pinia'
import { type Component, createApp, watchEffect } from 'vue'
import type { Router } from 'vue-router'
import { requiredEnv } from '@/common/build-env'
import { I18N_ASSETS_KEY, i18n, i18nAssets, isMac } from './locales'
import { configureRequest, signVerifyDecrypt } from './request'
import { useUserStore } from './user-store'
import { holdSecondClicks } from './widgets/double-clicks'
import { keepPlaceOfFocus } from './widgets/place-of-focus'

export interface PageOptions {
  router?: Router
  /** Route paths that stay open without login. */
  whiteList?: readonly string[]
}

/**
 * What the page of every window begins with: texts, stores, pictures, look and the signed business
 * API. Await `initI18nLocale()` before mounting, so that the first frame speaks the right language.
 */
export function createPage(root: Component, { router, whiteList = [] }: PageOptions = {}) {
  configureRequest({
    // Read for each request: a setting that a deployment lacks must not keep the page from opening.
    get baseURL() {
      return requiredEnv('API_BASE_URL')
    },
    get auth() {
      return {
        magicName: requiredEnv('QUORVIX_MAGICNAME'),
        accessKeyId: signVerifyDecrypt(requiredEnv('QUORVIX_ACCESSKEY_ID')),
        accessKeySecret: signVerifyDecrypt(requiredEnv('QUORVIX_ACCESSKEY_SECRET')),
      }
    },
    getUserInfo: () => {
      const { userInfo, session, accountType, owner } = useUserStore()
      return { userid: userInfo?.userid ?? '', session: session ?? '', accountType, owner }
    },
    getRouter: () => router,
    getWhiteList: () => whiteList,
    onUnauthorized: () => useUserStore().expire(),
  })
  // A selector that looks for a class inside the page would be tried again whenever the page changes.
  document.documentElement.classList.toggle('mac', isMac())
  watchEffect(() => {
    document.documentElement.lang = i18n.global.locale.value
  })
  // Keys that go to an input method aren't the page's: Escape would close a dialog, Enter confirm it.
  // Some input methods are known by this code only.
  addEventListener(
    'keydown',
    event => (event.isComposing || event.keyCode === 229) && event.stopPropagation(),
    true,
  )
  keepPlaceOfFocus()
  holdSecondClicks()
  const page = createApp(root)
  page.use(createPinia())
  page.use(i18n)
  page.provide(I18N_ASSETS_KEY, i18nAssets)
  if (router) page.use(router)
  return page
}
