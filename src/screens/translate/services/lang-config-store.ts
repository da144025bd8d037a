import '../../foundation/gateway'
import { defineStore } from 'pinia'
import { computed, shallowReactive, shallowRef, watch } from 'vue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { useI18nMessageGlobal } from '../../foundation/locales'
import {
  convertCatalogue,
  type LangConfigV2,
  type LangItem,
  type LangRelation,
  nameLanguageOf,
  sortLangList,
} from './catalogue'
import { checkLangConfig, type ExtraLangNames, getExtraLangCodeMapApi } from './catalogue-api'
import { downloadCatalogue } from './catalogue-download'

export const AUTO_LANG = 'lang-Auto'

let localZipUrl = ''

/** Names the packaged catalogue, which serves until the online one has arrived, or in its place. */
export function configureLangConfig(config: { localZipUrl: string }) {
  localZipUrl = config.localZipUrl
}

const english: LangItem = {
  langCode: 'en-US',
  langNameCN: '英语',
  sortCN: 'Y',
  supportTTS: true,
  ttsConfig: {
    speed: 50,
    path: '/v3/tts/tts',
    hostId: '1',
    speakers: [
      { voiceName: 'catherine', sex: 'female', accent: 'American' },
      { voiceName: 'john', sex: 'male', accent: 'American' },
      { voiceName: 'lucy', sex: 'female', accent: 'British' },
      { voiceName: 'david', sex: 'male', accent: 'British' },
    ],
  },
}

/** The languages that the service knows, what they are called here, and which go together. */
export const useLangConfigStore = defineStore('text-tran-lang-config', () => {
  const { globalLocaleMsg, i18Local } = useI18nMessageGlobal()

  const langCodeMap = shallowReactive(new Map<string, LangItem>())
  const srcToTargetMap = shallowReactive(new Map<string, LangRelation[]>())
  const targetToSrcMap = shallowReactive(new Map<string, LangRelation[]>())
  const langList = shallowRef<LangItem[]>([])
  /** Sorted when a list first opens: no window should wait for that with its first frame. */
  const sortedLangList = computed(() => sortLangList(langList.value))

  let extraNames: ExtraLangNames = {}
  let lastCatalogue: LangConfigV2 | undefined
  let isOnlineApplied = false

  const automatic = (): LangItem => ({
    langCode: AUTO_LANG,
    langNameCN: globalLocaleMsg('textTranslate.autoDetect'),
    sortCN: globalLocaleMsg('textTranslate.commonly'),
    supportTTS: false,
    ttsConfig: { speed: 1, path: '', hostId: '', speakers: [] },
  })

  /** In the interface language; empty for a code that the catalogue lacks. */
  const nameOf = (code = '') => langCodeMap.get(code)?.langNameCN ?? ''
  const pairOf = ({ source, target }: { source: string; target: string }) =>
    `${nameOf(source)}-${nameOf(target)}`

  refill(langCodeMap, [
    [AUTO_LANG, automatic()],
    [english.langCode, english],
  ])

  /** Settles with the extra names; the catalogue itself does not wait for them. */
  async function initLangConfig() {
    void loadPackaged()
    void loadOnline()
    try {
      const { code, data } = await getExtraLangCodeMapApi()
      if (code !== SUCCESS || !data) return
      extraNames = data
      applyAgain()
    } catch (error) {
      console.warn('No extra language names:', error)
    }
  }

  async function loadPackaged() {
    try {
      const catalogue = await downloadCatalogue(localZipUrl)
      if (!isOnlineApplied) apply(catalogue)
    } catch (error) {
      console.error('The packaged language catalogue is not usable:', error)
    }
  }

  async function loadOnline() {
    try {
      const { code, data } = await checkLangConfig()
      const address = code === SUCCESS && data?.text?.url
      if (!address) throw new Error(`No catalogue address: ${code}`)
      apply(await downloadCatalogue(address.replace(/^http:/, 'https:')))
      isOnlineApplied = true
    } catch (error) {
      console.warn('The packaged language catalogue stands in for the online one:', error)
      await loadPackaged()
    }
  }

  function apply(catalogue: LangConfigV2) {
    lastCatalogue = catalogue
    const names = nameLanguageOf(i18Local.value)
    const { langList: languages, ...relations } = convertCatalogue(catalogue, names)

    langList.value = languages
    const known = new Map(
      [automatic(), ...languages].map(language => [language.langCode, language]),
    )
    const extra = extraNames[names]
    for (const { langCode, langName } of Array.isArray(extra) ? extra : []) {
      if (!known.has(langCode)) known.set(langCode, { langCode, langNameCN: langName })
    }
    refill(langCodeMap, known)
    refill(srcToTargetMap, relations.srcToTargetMap)
    refill(targetToSrcMap, relations.targetToSrcMap)
  }

  /** The names follow the interface language and what has become known since. */
  function applyAgain() {
    if (!lastCatalogue) return
    try {
      apply(lastCatalogue)
    } catch (error) {
      console.error('The language catalogue lacks names for this interface language:', error)
    }
  }

  watch(i18Local, applyAgain)

  return {
    langCodeMap,
    nameOf,
    pairOf,
    langList,
    sortedLangList,
    srcToTargetMap,
    targetToSrcMap,
    initLangConfig,
  }
})

/** Readers hold on to the maps, so their contents change, not the maps. */
function refill<Value>(map: Map<string, Value>, entries: Iterable<[string, Value]>) {
  map.clear()
  for (const [key, value] of entries) map.set(key, value)
}
