// @vitest-environment happy-dom
import { strToU8, zipSync } from 'fflate'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick, watch } from 'vue'
import { createEarbudLanguages } from '@/assets/languages/earbuds.mjs'
import languageList from '@/assets/languages/languages.json'
import { setLang } from '../../foundation/locales'
import { type AiSimulLangConfig, readConfig } from './config'

/**
 * vi.mock is lifted above the imports, so its factory may run before an ordinary const here has a
 * value; vi.hoisted makes the mock early enough.
 */
const shell = vi.hoisted(() => ({ downloadLanguageConfig: vi.fn() }))
vi.mock('../../foundation/bridge', () => ({
  desktopBridge: { aiSimultaneousInterpretation: shell, lang: { updateLang: vi.fn() } },
  isDesktopApp: true,
}))
const api = vi.hoisted(() => ({ checkAiSimulLangConfig: vi.fn() }))
vi.mock('../api', () => api)
/**
 * Loaded with await import after both mocks are declared, so the store gets the mocked bridge and
 * api.
 */
const { useAiSimulLanguageListStore } = await import('./language-list-store')

const STORED = 'ai_simul_common_lang'

/**
 * The key order fixes the order of langList and of the pairs in everyPair. For the last two the
 * sort fields hold a whole group name instead of a letter.
 */
const names: Record<string, [zh: string, en: string, sortCN: string, enSort: string]> = {
  'en-US': ['英语', 'English', 'Y', 'E'],
  'cmn-Hans-CN': ['中文', 'Chinese', 'Z', 'C'],
  'fr-FR': ['法语', 'French', 'F', 'F'],
  'de-DE': ['德语', 'German', 'D', 'G'],
  'yue-Hant-HK': ['粤语', 'Cantonese', '方言', 'Dialect'],
  'tibetan-CN': ['藏语', 'Tibetan', '民族语言', 'Ethnic language'],
}

/**
 * Both maps come from the same pairs, so they can't contradict each other: en-US to cmn-Hans-CN
 * puts cmn-Hans-CN under en-US in the one and en-US under cmn-Hans-CN in the other. langList holds
 * all six languages, even those without a pair.
 */
function configOf(version: string, pairs: [source: string, targets: string[]][]) {
  const related = (codes: string[]) => codes.map(targetLangCode => ({ targetLangCode }))
  const langList = Object.entries(names).map(
    ([langCode, [langNameCN, langNameEn, sortCN, enSort]]) => ({
      langCode,
      langNameCN,
      langNameEn,
      sortCN,
      enSort,
    }),
  )
  const sourcesOf = (target: string) =>
    pairs.filter(([, targets]) => targets.includes(target)).map(([source]) => source)
  return {
    defaultPath: '',
    version,
    langList,
    hosts: {},
    srcToTargetMap: Object.fromEntries(pairs.map(([code, targets]) => [code, related(targets)])),
    targetToSrcMap: Object.fromEntries(
      Object.keys(names).map(code => [code, related(sourcesOf(code))]),
    ),
  } satisfies AiSimulLangConfig
}

const zipOf = (config: object) => zipSync({ 'a.json': strToU8(JSON.stringify(config)) })
const all = Object.keys(names)
/**
 * Six languages with five targets each, thus 30 pairs and a way back for each.
 */
const everyPair = (version: string) =>
  configOf(
    version,
    all.map(code => [code, all.filter(other => other !== code)]),
  )

const fetchPackaged = vi.fn()

beforeEach(() => {
  // This forgets recorded calls but keeps implementations, so the defaults that tests override are
  // set again below.
  vi.clearAllMocks()
  localStorage.clear()
  sessionStorage.clear()
  setLang('en-us')
  api.checkAiSimulLangConfig.mockResolvedValue(undefined)
  // A new Response for each call, because a body can be read only once.
  fetchPackaged.mockImplementation(async () => new Response(zipOf(everyPair('1'))))
  vi.stubGlobal('fetch', fetchPackaged)
  // With a new Pinia the store is set up anew in each test, after the storage was emptied.
  setActivePinia(createPinia())
})

async function openStore() {
  const store = useAiSimulLanguageListStore()
  await store.initialize()
  return store
}

it('packs languages that can be paired in both directions', () => {
  const { langList, srcToTargetMap, targetToSrcMap } = readConfig(
    zipOf(createEarbudLanguages(languageList, 'packaged')),
  )
  // Without a lower bound, an empty list would let the loops below pass without checking anything.
  expect(langList.length).toBeGreaterThan(25)
  for (const { langCode } of langList) {
    for (const { targetLangCode } of srcToTargetMap[langCode] ?? []) {
      expect(targetToSrcMap[targetLangCode]).toContainEqual({ targetLangCode: langCode })
    }
  }
})

describe('the lists', () => {
  it('begin with what was chosen lately and end with the dialects, in the order of the interface', async () => {
    const store = await openStore()
    // Reads the groups at each call, so the same helper shows the labels again after the language
    // has changed.
    const shape = () =>
      store.sourceLangGroups.map(({ label, navigationLabel, options }) => [
        label,
        navigationLabel,
        ...options.map(option => option.label),
      ])
    // English stands both among the common languages and under its letter. Chinese is the target
    // at this moment and appears in neither place.
    expect(shape()).toEqual([
      ['Common Languages', '', 'English'],
      ['E', 'E', 'English'],
      ['F', 'F', 'French'],
      ['G', 'G', 'German'],
      ['Ethnic language', 'E', 'Tibetan'],
      ['Dialect', 'D', 'Cantonese'],
    ])
    // The letters now come from sortCN: German under D, French under F, English under Y. The two
    // named groups stay last.
    setLang('zh-cn')
    expect(shape().map(([label]) => label)).toEqual(['常用语种', 'D', 'F', 'Y', '民族语言', '方言'])
  })

  it('name Chinese after its place beside a language of the country', async () => {
    const store = await openStore()
    expect(store.targetLangLabel).toBe('Chinese')
    store.changeSourceLang('tibetan-CN')
    expect(store.targetLangLabel).toBe('Mandarin')
    expect(store.sourceLangLabel).toBe('Tibetan')
  })
})

describe('choosing', () => {
  it('swaps when the other side holds the language, and remembers five', async () => {
    const store = await openStore()
    // The store starts with en-US to cmn-Hans-CN, so choosing the target as source turns the pair
    // round.
    store.changeSourceLang('cmn-Hans-CN')
    expect([store.sourceLang, store.targetLang]).toEqual(['cmn-Hans-CN', 'en-US'])
    // Four more choices go to the front in turn. That leaves one place of five for the two earlier
    // languages: en-US keeps it and cmn-Hans-CN drops out.
    for (const code of ['fr-FR', 'de-DE', 'yue-Hant-HK', 'tibetan-CN']) store.changeSourceLang(code)
    expect(JSON.parse(localStorage.getItem(STORED) ?? '')).toEqual([
      'tibetan-CN',
      'yue-Hant-HK',
      'de-DE',
      'fr-FR',
      'en-US',
    ])
  })

  it('changes nothing where the reverse pair is not offered', async () => {
    fetchPackaged.mockResolvedValue(
      new Response(zipOf(configOf('1', [['en-US', ['cmn-Hans-CN']]]))),
    )
    const store = await openStore()
    store.swapLanguages()
    // Choosing the source as target would need a swap too, and cmn-Hans-CN to en-US is not among
    // the pairs.
    store.changeTargetLang('en-US')
    expect([store.sourceLang, store.targetLang]).toEqual(['en-US', 'cmn-Hans-CN'])
    expect(localStorage.getItem(STORED)).toBeNull()
  })

  // null means no entry at all; the others are an empty list, an object, text that can't be parsed
  // and a list without strings.
  it.each([null, '[]', '{"a":1}', 'no JSON', '[5]'])('begins anew after %s', stored => {
    if (stored !== null) localStorage.setItem(STORED, stored)
    expect(useAiSimulLanguageListStore().commonLanguages).toEqual(['en-US', 'cmn-Hans-CN'])
  })
})

describe("the service's languages", () => {
  const online = (config: object) => {
    api.checkAiSimulLangConfig.mockResolvedValue('https://service/languages.zip')
    shell.downloadLanguageConfig.mockResolvedValue(zipOf(config))
  }

  // Each row starts from de-DE to fr-FR under packaged version 1 and names the pair and version
  // expected afterwards. Versions "0" and "x" are taken as well, so a version has to differ, not
  // to be higher.
  it.each([
    ['keep the pair where they offer it', everyPair('2'), ['de-DE', 'fr-FR'], '2'],
    [
      'take the usual pair where they do not',
      configOf('0', [['en-US', ['cmn-Hans-CN', 'de-DE']]]),
      ['en-US', 'cmn-Hans-CN'],
      '0',
    ],
    [
      'take the first pair without the usual one',
      configOf('x', [['fr-FR', ['yue-Hant-HK']]]),
      ['fr-FR', 'yue-Hant-HK'],
      'x',
    ],
    ['leave the choice where they offer nothing', configOf('9', []), ['de-DE', 'fr-FR'], '9'],
    ['count only as another version', configOf('1', []), ['de-DE', 'fr-FR'], '1'],
    ['are refused when they are none', { version: '3' }, ['de-DE', 'fr-FR'], '1'],
  ])('%s', async (_, config, pair, version) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const store = await openStore()
    store.changeSourceLang('de-DE')
    store.changeTargetLang('fr-FR')
    // Set only after the store is open, so that the pair is chosen under the packaged languages
    // first.
    online(config)
    await store.refreshOnlineConfig()
    expect([store.sourceLang, store.targetLang]).toEqual(pair)
    expect(store.config?.version).toBe(version)
  })

  it('keep their pair for a session that runs on while the page is loaded anew', async () => {
    fetchPackaged.mockImplementation(
      async () => new Response(zipOf(configOf('1', [['en-US', ['cmn-Hans-CN']]]))),
    )
    online(everyPair('2'))
    const before = await openStore()
    // The packaged languages may be in place before the service's arrive, so the test polls for
    // version 2. Only that version offers German as a source.
    await vi.waitFor(() => expect(before.config?.version).toBe('2'))
    before.changeSourceLang('de-DE')
    // Gives watchers their turn before the store is replaced.
    await nextTick()

    // A new Pinia over untouched storage stands for the reloaded page.
    setActivePinia(createPinia())
    const store = useAiSimulLanguageListStore()
    const choices = new Set<string>()
    // A sync watcher notes even a change that is taken back at once; the default flush could miss
    // a brief fall back to en-US.
    watch(
      () => store.sourceLang,
      code => choices.add(code),
      { flush: 'sync' },
    )
    await store.initialize()
    expect([store.sourceLangLabel, store.targetLangLabel]).toEqual(['German', 'Chinese'])
    expect([...choices]).toEqual([])
  })
})

it('can be loaded again after a failure', async () => {
  fetchPackaged.mockResolvedValueOnce(new Response(null, { status: 404 }))
  const store = useAiSimulLanguageListStore()
  await expect(store.initialize()).rejects.toThrow('404')
  expect(store.isReady).toBe(false)
  // Two calls at once share one request, so with the failed one fetch is called twice, not three
  // times.
  await Promise.all([store.initialize(), store.initialize()])
  expect(store.isReady).toBe(true)
  expect(fetchPackaged).toHaveBeenCalledTimes(2)
})
