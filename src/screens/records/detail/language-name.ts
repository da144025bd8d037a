import { useI18nMessage } from '../../foundation/locales'
import { useLangConfigStore } from '../../translate'

/** What the interface calls a language of the catalogue. */
export function useLanguageName() {
  const { localeMsg } = useI18nMessage()
  const catalogue = useLangConfigStore()
  return (code = '') =>
    catalogue.langCodeMap.get(code)?.langNameCN || localeMsg('dataCenter.unknown')
}
