import { configureDesktopCollector } from '../foundation/analytics'
import { desktopBridge } from '../foundation/bridge'
import { initConvertChannelDesktop } from '../foundation/conversions'
import { initI18nLocale, useI18nMessageGlobal } from '../foundation/locales'
import { createPage } from '../foundation/page'
import { vDirection } from '../foundation/text-direction'
import { toast } from '../foundation/toast'
import App from './App.vue'
import { useCloseRequests } from './closing/close-requests'
import { setupDesktopCompat } from './desktop-compat'
import { setupPermissionGuard } from './guard'
import { router, whiteList } from './routes'

// The shell answers while the page is being made.
const prepared = Promise.all([configureDesktopCollector(), initI18nLocale()])
setupPermissionGuard(router)
const page = createPage(App, { router, whiteList })
// The shell may ask at any moment, and absorbs every further close until it has an answer.
useCloseRequests().listen()
setupDesktopCompat()
page.directive('direction', vDirection)

async function start() {
  await prepared
  desktopBridge?.tray.onNavigateTo(path => {
    console.log('[renderer] Navigate to:', path)
    router.push(path).catch(error => console.error('[renderer] Failed to navigate:', error))
  })
  page.mount('#app')
  const { globalLocaleMsg } = useI18nMessageGlobal()
  desktopBridge?.app.onDownloadFailed(() =>
    toast.error(globalLocaleMsg('upgrade.downloadFailedMsg')),
  )
  desktopBridge?.si.onNavigateMainWindow(({ path }) => {
    if (path && path !== router.currentRoute.value.path) void router.push(path)
  })
}

void start()
initConvertChannelDesktop().catch(error =>
  console.warn('[renderer] initConvertChannelDesktop failed:', error),
)
