import localLangConfigZipV2 from '@/assets/languages/catalogue.zip?url&no-inline'
import type { Feature } from '../app/features'
import { configureLangConfig, useLangConfigStore } from './services/lang-config-store'

export default {
  setup() {
    configureLangConfig({ localZipUrl: localLangConfigZipV2 })
    void useLangConfigStore().initLangConfig()
  },
} satisfies Feature
