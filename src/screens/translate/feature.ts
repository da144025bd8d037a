/*
 * Prepares translation at start: the language configuration learns of its bundled zip before
 * loading begins, nobody waits for that loading, and the popup is bound to this window only where
 * a desktop bridge exists.
 */
import localLangConfigZipV2 from '@/assets/languages/catalogue.zip?url&no-inline'
import type { Feature } from '../app/features'
import { desktopBridge } from '../foundation/bridge'
import { bindMainWindowStoreSync, bindUserStoreToTranslateWindow } from './popup/main-window-sync'
import { configureLangConfig, useLangConfigStore } from './services/lang-config-store'

export default {
  setup() {
    configureLangConfig({ localZipUrl: localLangConfigZipV2 })
    void useLangConfigStore().initLangConfig()
    if (!desktopBridge) return
    bindUserStoreToTranslateWindow(desktopBridge.textTranslate)
    bindMainWindowStoreSync(desktopBridge.textTranslate)
  },
} satisfies Feature
