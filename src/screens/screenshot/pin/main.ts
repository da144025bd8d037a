/*
 * Waits for the locale before mounting, so no text appears before it.
 */
import { initI18nLocale } from '../../foundation/locales'
import { createPage } from '../../foundation/page'
import PinnedImagePage from './PinnedImagePage.vue'

const page = createPage(PinnedImagePage)
await initI18nLocale()
page.mount('#app')
