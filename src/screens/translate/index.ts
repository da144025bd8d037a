export type { LangItem, LangRelation, TtsConfig } from './services/catalogue'
export {
  type BusinessConsult,
  createBusinessConsult,
  createOutterLoginToken,
} from './services/catalogue-api'
export { AUTO_LANG, useLangConfigStore } from './services/lang-config-store'
export { useLangSelectionStore } from './services/lang-selection-store'
export { useSpeechControl } from './services/speech-control'
export { useTextContentStore } from './services/text-content-store'
export { useTextTranRecordStore } from './services/text-record-store'
