/*
 * Waits for initI18nLocale, then mounts the Gallery page on #app.
 */
import { initI18nLocale } from '../locales'
import { createPage } from '../page'
import Gallery from './Gallery.vue'

await initI18nLocale()
createPage(Gallery).mount('#app')
