/*
 * Mounts the panel page once the locale has been initialised.
 */
import { initI18nLocale } from '../foundation/locales'
import { createPage } from '../foundation/page'
import PanelPage from './PanelPage.vue'

await initI18nLocale()
createPage(PanelPage).mount('#app')
