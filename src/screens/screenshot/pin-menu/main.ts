/*
 * Mounts the page after the locale is initialised, so its labels start in that language.
 */
import { initI18nLocale } from '../../foundation/locales'
import { createPage } from '../../foundation/page'
import PinMenuPage from './PinMenuPage.vue'

const page = createPage(PinMenuPage)
await initI18nLocale()
page.mount('#app')
