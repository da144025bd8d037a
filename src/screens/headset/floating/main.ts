import { initI18nLocale } from '../../foundation/locales'
import { createPage } from '../../foundation/page'
import AiSimulFloatingPage from './AiSimulFloatingPage.vue'
import { useFloatingSession } from './floating-session'

const page = createPage(AiSimulFloatingPage)
// Before anything is waited for: what the shell tells a new window, it tells only once.
useFloatingSession()
await initI18nLocale()
page.mount('#app')
