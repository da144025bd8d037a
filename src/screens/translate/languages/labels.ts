/*
 * Derives the button texts for the source and target languages from the current selection and the
 * configured names.
 */
import { computed } from 'vue'
import { useI18nMessage } from '../../foundation/locales'
import { AUTO_LANG, useLangConfigStore } from '../services/lang-config-store'
import { useLangSelectionStore } from '../services/lang-selection-store'

/** What the chosen languages are called on their buttons. */
export function useLanguageLabels() {
  const { localeMsg } = useI18nMessage()
  const { nameOf } = useLangConfigStore()
  const languages = useLangSelectionStore()

  const sourceLabel = computed(() => {
    const { srcLang, autoDetectedSrcLang } = languages
    // The detected language matters only while the source is automatic; before a detection the
    // button shows the name of AUTO_LANG itself.
    if (srcLang !== AUTO_LANG || !autoDetectedSrcLang) return nameOf(srcLang)
    const lang = nameOf(autoDetectedSrcLang)
    // A detected language without a configured name falls back to the automatic label.
    return lang ? localeMsg('textTranslate.detected', { lang }) : nameOf(AUTO_LANG)
  })
  const targetLabel = computed(() => nameOf(languages.targetLang))

  return { sourceLabel, targetLabel }
}
