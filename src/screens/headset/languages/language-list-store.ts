/*
 * Holds the language configuration and the chosen pair, and derives from them the grouped lists
 * and labels for both sides. `initialize` brings in the packaged configuration and asks the
 * service for a newer one; whichever is applied goes through `applyConfig`, which also repairs the
 * selection. The pair lives in session storage and the recent choices in their own store, so both
 * outlast a reload of the page.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { checkAiSimulLangConfig } from '../api'
import { readCommonLanguages, withCommonLanguage } from './common-languages'
import { type AiSimulLangConfig, loadOnlineConfig, loadPackagedConfig } from './config'
import { buildLanguageGroups, CHINESE_LANG, ENGLISH_LANG, getLocalizedName } from './groups'

const DEFAULT_SOURCE_LANG = ENGLISH_LANG
const DEFAULT_TARGET_LANG = CHINESE_LANG
const PAIR_STORAGE_KEY = 'ai_simul_pair'

type Relations = AiSimulLangConfig['srcToTargetMap']

/**
 * `Object.hasOwn` keeps a code such as `constructor` from finding an inherited property. An
 * unknown code, or no configuration yet, gives an empty list.
 */
const partnersOf = (relations: Relations | undefined, code: string) =>
  (relations && Object.hasOwn(relations, code) ? (relations[code] ?? []) : []).map(
    ({ targetLangCode }) => targetLangCode,
  )

/** The languages of AI interpretation, and which two are chosen: the other party's and the user's. */
export const useAiSimulLanguageListStore = defineStore(
  'ai-simultaneous-interpretation-language-list',
  () => {
    const { globalLocaleMsg, i18Local } = useI18nMessageGlobal()

    const config = shallowRef<AiSimulLangConfig>()
    const isLoading = ref(false)
    // A session goes on with its languages while the page is loaded anew.
    const [source = DEFAULT_SOURCE_LANG, target = DEFAULT_TARGET_LANG] =
      sessionStorage.getItem(PAIR_STORAGE_KEY)?.split(' ') ?? []
    const sourceLang = ref(source)
    const targetLang = ref(target)
    // Written as two codes with a space between, such as `en-US cmn-Hans-CN`, which is what the
    // `split` above expects.
    watch([sourceLang, targetLang], pair =>
      sessionStorage.setItem(PAIR_STORAGE_KEY, pair.join(' ')),
    )
    const commonLanguages = shallowRef(readCommonLanguages())
    let initialization: Promise<void> | undefined

    const languages = computed(
      () => new Map(config.value?.langList.map(language => [language.langCode, language])),
    )

    // `paired` is the language on the other side; only its partners are offered, in the order of
    // `langList`.
    function groupsOf(relations: Relations | undefined, paired: string) {
      const offered = partnersOf(relations, paired)
      return buildLanguageGroups({
        languages: (config.value?.langList ?? []).filter(({ langCode }) =>
          offered.includes(langCode),
        ),
        paired: languages.value.get(paired),
        common: commonLanguages.value,
        commonLabel: globalLocaleMsg('textTranslate.commonlyLang'),
        locale: i18Local.value,
      })
    }

    function labelOf(code: string, paired: string) {
      const language = languages.value.get(code)
      return language ? getLocalizedName(language, languages.value.get(paired), i18Local.value) : ''
    }

    // Checks the current pair unless another is given, and says no to everything until a
    // configuration is there.
    const isPairSupported = (source = sourceLang.value, target = targetLang.value) =>
      partnersOf(config.value?.srcToTargetMap, source).includes(target)

    /** Loads the packaged languages once; newer ones of the service take their place when they come. */
    function initialize() {
      // Callers share one promise, so the load runs once. A failure clears it, and the next call
      // tries again.
      initialization ??= load().catch(error => {
        initialization = undefined
        throw error
      })
      return initialization
    }

    async function load() {
      isLoading.value = true
      try {
        const packaged = await loadPackagedConfig()
        const { srcToTargetMap } = packaged
        // Judged by the packaged configuration before anything is applied, because applying one
        // that lacks the pair would replace the user's languages with the defaults.
        const isPairKnown = partnersOf(srcToTargetMap, sourceLang.value).includes(targetLang.value)
        // Handles its own errors, so it can be left running. For a known pair the packaged
        // languages appear at once and the online ones may follow later.
        const refreshing = refreshOnlineConfig()
        // A running session may have languages that only the service knows.
        if (!isPairKnown) await refreshing
        // Skipped if an online configuration is already in place; if the refresh brought none, the
        // packaged one is used even for an unknown pair.
        if (!config.value) applyConfig(packaged)
      } finally {
        isLoading.value = false
      }
    }

    async function refreshOnlineConfig() {
      try {
        const address = await checkAiSimulLangConfig()
        if (!address) return
        const online = await loadOnlineConfig(address)
        // With nothing applied yet the version is undefined, so the online configuration is taken
        // even if it equals the packaged one.
        if (online.version !== config.value?.version) applyConfig(online)
      } catch (error) {
        console.warn('[AiSimul] failed to refresh language config:', error)
      }
    }

    function applyConfig(next: AiSimulLangConfig) {
      // Has to be set first, since the pair check and the `languages` map used below both read
      // from it.
      config.value = next
      restoreValidSelection(next)
      // Shortens the list in memory only; storage follows with the next language that is
      // remembered.
      commonLanguages.value = commonLanguages.value.filter(code => languages.value.has(code))
    }

    function restoreValidSelection({ srcToTargetMap }: AiSimulLangConfig) {
      if (isPairSupported()) return
      // Prefers the default source, or else the first key of the map, and picks the target in the
      // same way among that source's partners. If English is offered with only `x` and `y`, the
      // pair becomes English and `x`. Where no source or target can be found, the old selection
      // stays.
      const source = Object.hasOwn(srcToTargetMap, DEFAULT_SOURCE_LANG)
        ? DEFAULT_SOURCE_LANG
        : Object.keys(srcToTargetMap)[0]
      if (source === undefined) return
      const targets = partnersOf(srcToTargetMap, source)
      const target = targets.includes(DEFAULT_TARGET_LANG) ? DEFAULT_TARGET_LANG : targets[0]
      if (target === undefined) return
      sourceLang.value = source
      targetLang.value = target
    }

    function remember(code: string) {
      commonLanguages.value = withCommonLanguage(commonLanguages.value, code)
    }

    function changeSourceLang(code: string) {
      // Choosing the language of the other side would pair it with itself, so the two change
      // places instead.
      if (code === targetLang.value) return swapLanguages()
      sourceLang.value = code
      remember(code)
    }

    function changeTargetLang(code: string) {
      if (code === sourceLang.value) return swapLanguages()
      targetLang.value = code
      remember(code)
    }

    function swapLanguages() {
      const [source, target] = [targetLang.value, sourceLang.value]
      // A pair may be offered in one direction only; then nothing changes and nothing is
      // remembered.
      if (!isPairSupported(source, target)) return
      sourceLang.value = source
      targetLang.value = target
      remember(source)
      // Remembered last, so the new target stands first among the recent languages and the new
      // source second.
      remember(target)
    }

    return {
      config,
      isLoading,
      sourceLang,
      targetLang,
      commonLanguages,
      isReady: computed(() => config.value !== undefined),
      sourceLangGroups: computed(() => groupsOf(config.value?.targetToSrcMap, targetLang.value)),
      targetLangGroups: computed(() => groupsOf(config.value?.srcToTargetMap, sourceLang.value)),
      sourceLangLabel: computed(() => labelOf(sourceLang.value, targetLang.value)),
      targetLangLabel: computed(() => labelOf(targetLang.value, sourceLang.value)),
      initialize,
      refreshOnlineConfig,
      isPairSupported,
      changeSourceLang,
      changeTargetLang,
      swapLanguages,
    }
  },
)
