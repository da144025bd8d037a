/*
 * Prepares the floating subtitle page and mounts it only when both the collector and the texts are
 * ready.
 */
import { configureDesktopCollector } from '../../foundation/analytics'
import { initI18nLocale } from '../../foundation/locales'
import { createPage } from '../../foundation/page'
import FloatingSubtitlePage from './FloatingSubtitlePage.vue'

const page = createPage(FloatingSubtitlePage)
await Promise.all([configureDesktopCollector(), initI18nLocale()])
page.mount('#app')
