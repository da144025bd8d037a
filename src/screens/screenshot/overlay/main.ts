import { configureDesktopCollector } from '../../foundation/analytics'
import { initI18nLocale } from '../../foundation/locales'
import { createPage } from '../../foundation/page'
import OverlayPage from './OverlayPage.vue'

// The capture comes first: no text shows before a region has been translated.
createPage(OverlayPage).mount('#app')
void configureDesktopCollector()
void initI18nLocale()
