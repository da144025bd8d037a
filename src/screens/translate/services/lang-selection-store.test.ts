// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { useLangConfigStore } from './lang-config-store'
import { useLangSelectionStore } from './lang-selection-store'

// Common languages live in localStorage and the selection in Pinia; both start afresh, or one
// test's choices would reach the next.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

// A fixed source trades places with the target. An automatic one has no code to hand over, so the
// target becomes the detected language or, without one, Chinese, and English if it was Chinese
// before.
it.each([
  // source, target, detected → source, target
  ['ja-JP', 'en-US', '', 'en-US', 'ja-JP'],
  ['lang-Auto', 'en-US', '', 'en-US', 'cmn-Hans-CN'],
  ['lang-Auto', 'cmn-Hans-CN', '', 'cmn-Hans-CN', 'en-US'],
  ['lang-Auto', 'en-US', 'ja-JP', 'en-US', 'ja-JP'],
])('swaps %s and %s, detected "%s"', (srcLang, targetLang, detected, source, target) => {
  const languages = useLangSelectionStore()
  languages.$patch({ srcLang, targetLang, autoDetectedSrcLang: detected })
  languages.swapSrcTarget()
  expect([languages.srcLang, languages.targetLang]).toEqual([source, target])
})

it('swaps instead of choosing the same language twice', () => {
  const languages = useLangSelectionStore()
  languages.$patch({ srcLang: 'ja-JP', targetLang: 'en-US', unAutoDetectedSrcLang: 'fr-FR' })
  // This is the target already, so the choice becomes a swap and ja-JP moves to the target side.
  languages.changeSrcLang('en-US')
  expect([languages.srcLang, languages.targetLang]).toEqual(['en-US', 'ja-JP'])
  expect(languages.unAutoDetectedSrcLang).toBe('')
  languages.changeTargetLang('en-US')
  expect([languages.srcLang, languages.targetLang]).toEqual(['ja-JP', 'en-US'])
})

it('remembers the five languages that were added last', async () => {
  const languages = useLangSelectionStore()
  for (const code of ['a', 'b', 'c', 'lang-Auto', 'd', 'e', 'f', 'c']) {
    languages.changeSrcLang(code)
    // The watcher that stores the codes runs once per tick; without this wait it would see just
    // the last one.
    await nextTick()
  }
  // After 'e' the list is e, d, c, b, a. Then 'f' pushes out 'a', and the second 'c' keeps its
  // place.
  expect(JSON.parse(localStorage.getItem('text_translate_common_lang') ?? '')).toEqual([
    'f',
    'e',
    'd',
    'c',
    'b',
  ])
})

it('offers what goes together, with the common languages first', () => {
  const catalogue = useLangConfigStore()
  const languages = useLangSelectionStore()
  const language = (langCode: string) => ({ langCode, langNameCN: langCode, sortCN: langCode })
  const relation = (targetLangCode: string) => ({ targetLangCode, hostId: '', supportLLM: '0' })
  for (const code of ['de', 'fr', 'ja']) catalogue.langCodeMap.set(code, language(code))
  catalogue.langList = ['de', 'fr', 'ja'].map(language)
  catalogue.targetToSrcMap.set('en-US', [relation('de'), relation('ja')])
  catalogue.srcToTargetMap.set('ja', [relation('fr')])

  const codes = (rows: { langCode: string }[][]) => rows.map(row => row.map(it => it.langCode))
  expect(codes(languages.srcLangList)).toEqual([['lang-Auto'], ['de'], ['ja']])
  // An automatic source allows every target, and English fills the first row while no language is
  // common yet.
  expect(codes(languages.targetLangList)).toEqual([['en-US'], ['de'], ['fr'], ['ja']])

  localStorage.setItem('text_translate_common_lang', '["ja","fr","gone"]')
  languages.initSelection()
  languages.srcLang = 'ja'
  // 'gone' is not in the catalogue and 'fr' has no pair with en-US, so neither joins the common
  // row.
  expect(codes(languages.srcLangList)).toEqual([['lang-Auto', 'ja'], ['de'], ['ja']])
  // 'ja' pairs with 'fr' alone, which shows up both as a common language and in its own row.
  expect(codes(languages.targetLangList)).toEqual([['fr'], ['fr']])
})
