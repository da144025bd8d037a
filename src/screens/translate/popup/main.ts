import localLangConfigZipV2 from '@/assets/languages/catalogue.zip?url&no-inline'
import { initI18nLocale } from '../../foundation/locales'
import { createPage } from '../../foundation/page'
import { configureLangConfig, useLangConfigStore } from '../services/lang-config-store'
import TextTranslateWindowApp from './TextTranslateWindowApp.vue'

async function start() {
  configureLangConfig({ localZipUrl: localLangConfigZipV2 })
  const page = createPage(TextTranslateWindowApp)
  await initI18nLocale()
  // Names of rare languages come from the service; typing does not wait for them.
  void useLangConfigStore().initLangConfig()
  page.mount('#app')
}

void start()
