/*
 * Holds the chosen source and target, and derives the rows of both pickers from them, the
 * catalogue's pairs and the common languages. A choice or a detected language that equals the
 * other side turns into a swap, so the two don't end up the same. Watchers on both languages keep
 * the common ones up to date, and initSelection() loads those stored earlier.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import type { TextTranRecord } from '@/shell/bridge/contract'
import { useI18nMessageGlobal } from '../../foundation/locales'
import type { LangItem, LangRelation } from './catalogue'
import { addCommonLanguage, readCommonLanguages } from './common-languages'
import { AUTO_LANG, useLangConfigStore } from './lang-config-store'

export const CHINESE = 'cmn-Hans-CN'
export const ENGLISH = 'en-US'

/** The source and target language of text translation, and what the service made of the source. */
export const useLangSelectionStore = defineStore('text-tran-lang-selection', () => {
  const catalogue = useLangConfigStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const srcLang = ref(AUTO_LANG)
  const targetLang = ref(ENGLISH)
  /** What an automatic source turned out to be. */
  const autoDetectedSrcLang = ref('')
  /** What the text seems to be instead of the source that was chosen. */
  const unAutoDetectedSrcLang = ref('')

  /** The language that the source text is in, as far as it is known. */
  const textLang = computed(() =>
    srcLang.value === AUTO_LANG ? autoDetectedSrcLang.value || AUTO_LANG : srcLang.value,
  )

  const commonLanguages = shallowRef<string[]>([])

  const asCommon = (language: LangItem): LangItem => ({
    ...language,
    sortCN: globalLocaleMsg('textTranslate.commonly'),
  })

  // A stored code that the catalogue lacks yields an empty array, which flatMap drops.
  const commonRow = computed(() =>
    commonLanguages.value.flatMap(code => {
      const language = catalogue.langCodeMap.get(code)
      return language ? asCommon(language) : []
    }),
  )

  const srcLangList = computed(() => {
    // In this map targetLangCode names the source side of the pair, so the set holds what can be
    // translated into the target.
    const sources = codesOf(catalogue.targetToSrcMap.get(targetLang.value))
    const automatic = catalogue.langCodeMap.get(AUTO_LANG)
    const common = automatic ? [automatic, ...commonRow.value] : commonRow.value
    // The automatic source passes by its code, whatever pairs the target has.
    return keepRows(
      [common, ...catalogue.sortedLangList],
      ({ langCode }) => langCode === AUTO_LANG || sources.has(langCode),
    )
  })

  const targetLangList = computed(() => {
    const targets = codesOf(catalogue.srcToTargetMap.get(srcLang.value))
    const english = catalogue.langCodeMap.get(ENGLISH)
    const isEmpty = commonLanguages.value.length === 0
    // English stands in while nothing is common yet, so that the first row is not empty from the
    // start.
    const common = isEmpty && english ? [asCommon(english)] : commonRow.value
    return keepRows(
      [common, ...catalogue.sortedLangList],
      ({ langCode }) => srcLang.value === AUTO_LANG || targets.has(langCode),
    )
  })

  function changeSrcLang(code: string) {
    // Cleared before the swap, which would otherwise make the language detected in the old text
    // the new target.
    autoDetectedSrcLang.value = ''
    unAutoDetectedSrcLang.value = ''
    if (code === targetLang.value) swapSrcTarget()
    else srcLang.value = code
  }

  function changeTargetLang(code: string) {
    if (code === srcLang.value) swapSrcTarget()
    else targetLang.value = code
  }

  function swapSrcTarget() {
    const source = srcLang.value
    const target = targetLang.value
    const detected = autoDetectedSrcLang.value
    // Takes the target side when an automatic source gives no usable language to put there.
    const opposite = target === CHINESE ? ENGLISH : CHINESE
    if (source !== AUTO_LANG) {
      srcLang.value = target
      targetLang.value = source
    } else if (detected === target) {
      // The text is in the target language already, so the source stays automatic and only the
      // target moves: with en-US on both sides, it becomes cmn-Hans-CN.
      targetLang.value = opposite
    } else {
      srcLang.value = target
      targetLang.value = detected || opposite
    }
  }

  function updateAutoDetectedSrcLang(code: string) {
    // Stored first, because swapSrcTarget() compares it with the target to tell that only the
    // target has to change.
    autoDetectedSrcLang.value = code
    if (code === targetLang.value) swapSrcTarget()
  }

  function updateUnAutoDetectedSrcLang(code: string) {
    unAutoDetectedSrcLang.value = code
  }

  function initSelection() {
    commonLanguages.value = readCommonLanguages()
  }

  function reset() {
    srcLang.value = AUTO_LANG
    targetLang.value = ENGLISH
  }

  function restoreRecord(record: TextTranRecord) {
    srcLang.value = record.srcLang
    targetLang.value = record.targetLang
    unAutoDetectedSrcLang.value = ''
    // A record may carry null here; of several languages the first one counts.
    const [detected] = record.recogLangs ?? []
    if (detected) autoDetectedSrcLang.value = detected
  }

  // Watching the ref also catches swaps, restored records and changes from another window, which
  // bypass changeSrcLang(). The automatic source adds nothing to the list.
  watch(srcLang, code => {
    commonLanguages.value = addCommonLanguage(code)
  })
  watch(targetLang, code => {
    commonLanguages.value = addCommonLanguage(code)
  })

  return {
    srcLang,
    targetLang,
    autoDetectedSrcLang,
    unAutoDetectedSrcLang,
    textLang,
    srcLangList,
    targetLangList,
    changeSrcLang,
    changeTargetLang,
    swapSrcTarget,
    updateAutoDetectedSrcLang,
    updateUnAutoDetectedSrcLang,
    initSelection,
    reset,
    restoreRecord,
  }
})

/**
 * A language without relations gives an empty set, so it offers no partners instead of failing.
 */
const codesOf = (relations: LangRelation[] = []) =>
  new Set(relations.map(({ targetLangCode }) => targetLangCode))

/**
 * Filters into new arrays, since the sorted rows belong to the catalogue store and serve both
 * pickers. A row left without languages disappears.
 */
function keepRows(rows: LangItem[][], isOffered: (language: LangItem) => boolean) {
  return rows.map(row => row.filter(isOffered)).filter(row => row.length > 0)
}
