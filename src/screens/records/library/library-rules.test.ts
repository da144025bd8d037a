// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it } from 'vitest'
import { i18n } from '../../foundation/locales'
import { useLangConfigStore } from '../../translate'
import { excerptOf, hasAiSummary, starOf } from './card-rules'
import { useDataCenterStore } from './data-center-store'
import { displaySrcLang, displayTargetLang, formatDay, simulTitleOf } from './record-labels'
import {
  isAiSimulRecord,
  type RecordScene,
  readQuery,
  type TranslationRecord,
} from './record-model'
import { columnCount, placeCards } from './waterfall-layout'

/**
 * A plain text record from English to Chinese; each case overrides just the fields it is about.
 */
const record = (fields: Partial<TranslationRecord>): TranslationRecord => ({
  recordId: '1',
  scene: 'text',
  srcLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  ...fields,
})

// The interface language is shared by all cases and one of them switches it to Chinese, so it is
// set back each time, along with a fresh store.
beforeEach(() => {
  setActivePinia(createPinia())
  i18n.global.locale.value = 'en-us'
})

// With lang-Auto the first recognised language is named, and with an empty list lang-Auto itself.
// Mandarin is called "Chinese (Simplified)" when Tibetan is on the other side. Documents have
// their short codes widened first: zh becomes cmn-Hans-CN, while pt is not in that table and ends
// as "Unknown".
it.each([
  // source, target, recognised, scene → labels
  ['lang-Auto', 'cmn-Hans-CN', ['en-US'], 'text', 'English Detected', 'Chinese'],
  ['lang-Auto', 'en-US', [], 'text', 'Automatic', 'English'],
  ['cmn-Hans-CN', 'tibetan-CN', undefined, 'text', 'Chinese (Simplified)', 'Tibetan'],
  ['tibetan-CN', 'cmn-Hans-CN', undefined, 'text', 'Tibetan', 'Chinese (Simplified)'],
  ['zh', 'en', undefined, 'doc', 'Chinese', 'English'],
  ['pt', 'en', undefined, 'doc', 'Unknown', 'English'],
])(
  'calls %s to %s, recognised as %j in a %s, "%s" and "%s"',
  (srcLang, targetLang, recogLangs, scene, source, target) => {
    const { langCodeMap } = useLangConfigStore()
    const names = { 'en-US': 'English', 'cmn-Hans-CN': 'Chinese', 'tibetan-CN': 'Tibetan' }
    for (const [langCode, langNameCN] of Object.entries({ ...names, 'lang-Auto': 'Automatic' })) {
      // Fills the catalogue that the labels are looked up in, so the expected names are the ones
      // given here.
      langCodeMap.set(langCode, { langCode, langNameCN })
    }
    const given = { scene: scene as RecordScene, srcLang, targetLang, recogLangs }
    expect([displaySrcLang(given), displayTargetLang(given)]).toEqual([source, target])
  },
)

it('writes days as the language does, and names what has no title by its day', () => {
  // Months count from 0, so 2 is March. The moment is made in local time and formatDay reads it in
  // local time, so the day is the same in every time zone.
  const createTime = `${new Date(2025, 2, 15, 13).getTime()}`
  expect(simulTitleOf({ createTime })).toBe('03/15/2025 Simultaneous Interpretation record')
  expect(simulTitleOf({ title: 'Weekly sync', createTime })).toBe('Weekly sync')
  // Without a time the day is empty and is left out before joining, so no space precedes the name.
  expect(simulTitleOf({})).toBe('Simultaneous Interpretation record')
  i18n.global.locale.value = 'zh-cn'
  expect(formatDay(createTime, 'YMDHm')).toBe('2025年03月15日')
  // "soon" becomes NaN, which is not above 0, so the result is empty instead of a broken date.
  expect(formatDay('soon', 'YMD')).toBe('')
})

// An empty favorId counts as not bookmarked. A DAUB photo has no star in the history, even with a
// favorId, but has one among the bookmarks. The running document has none, the successful one
// does.
it.each([
  [{ favorId: '' }, 'history', 'outlined'],
  [{ favorId: 'default' }, 'history', 'filled'],
  [{ scene: 'ocr', ocrType: 'DAUB' }, 'history', undefined],
  [{ scene: 'ocr', ocrType: 'DAUB', favorId: 'f' }, 'history', undefined],
  [{ scene: 'ocr', ocrType: 'DAUB', favorId: 'f' }, 'collect', 'filled'],
  [{ scene: 'doc', transStatus: 'running' }, 'history', undefined],
  [{ scene: 'doc', transStatus: 'success' }, 'history', 'outlined'],
] as const)('offers for %j in the %s the star "%s"', (fields, listType, star) => {
  expect(starOf(record(fields), listType)).toBe(star)
})

it('tells the kinds of interpretations apart, and what their cards say', () => {
  expect(isAiSimulRecord({ scene: 'simul', type: '3' })).toBe(true)
  expect(isAiSimulRecord({ scene: 'simul', type: 2 })).toBe(false)
  // Both texts are given to show that the excerpt takes the translation, together with the target
  // language.
  const talk = record({ scene: 'ai-simul', desc: 'About', targetText: 'said', srcText: 'dit' })
  expect(excerptOf(talk)).toEqual({
    title: 'About',
    lines: [{ text: 'said', lang: 'cmn-Hans-CN' }],
  })
  const silent = excerptOf(record({ scene: 'ai-simul' }))
  expect(silent.lines).toMatchObject([{ text: 'No Text Recognized' }])
  // Neither a blank summaryId nor the number 7 counts as a summary, whereas the status SUCCESS
  // does, and so does an aiSummary whose text is empty.
  expect(hasAiSummary({ ...talk, summaryId: ' ' })).toBe(false)
  expect(hasAiSummary({ ...talk, summaryId: 7 })).toBe(false)
  expect(hasAiSummary({ ...talk, aiSummaryStatus: 'SUCCESS' })).toBe(true)
  expect(hasAiSummary({ ...talk, aiSummary: { text: '' } })).toBe(true)
})

describe('the waterfall', () => {
  it.each([
    [790, 3],
    [1040, 3],
    [1041, 4],
    [1296, 4],
    [1297, 5],
    [1552, 5],
    [1553, 6],
    [3840, 6],
  ])('%i pixels wide has %i columns', (width, columns) => {
    // A further column comes every 256 pixels, which is one column of 240 and a gap of 16: 1040
    // still has three, 1041 has four. Six remain six even at 3840.
    expect(columnCount(width, 240, 16)).toBe(columns)
  })

  it('keeps the reading order, whatever the heights', () => {
    // Cards take the columns in turn, even where the other one is shorter. The third starts below
    // the first at 100 + 16 = 116, the fourth at 10 + 16 = 26, the fifth at 116 + 50 + 16 = 182.
    // The height is 182 + 30 + 16 = 228, so a gap follows the last card too.
    const { tops, height } = placeCards([100, 10, 50, 20, 30], 2, 16)
    expect(tops).toEqual([0, 0, 116, 26, 182])
    expect(height).toBe(228)
  })
})

describe('the filters', () => {
  const A4 = 'Vessla A4 x-1'

  it('keep the kind of record where the other platform has it too', () => {
    const store = useDataCenterStore()
    store.resetSearch({ platform: 'app', type: 'audio' })
    // Set before the switch, so that the device's tabs are known when the type is carried over
    // from audio to fyj_voice.
    store.activeDevice = A4
    store.switchActivePlatform('device')
    expect(store.activeType).toBe('fyj_voice')
    store.switchActiveType('fyj_ocr')
    store.switchActivePlatform('app')
    expect(store.activeType).toBe('ocr')
    store.switchActivePlatform('web')
    // The web has no counterpart for ocr, so the type falls back to the first tab.
    expect(store.activeType).toBe('all')
  })

  it('follow the query, and the model of the device', () => {
    const store = useDataCenterStore()
    store.resetSearch({ platform: 'device', type: 'fyj_meeting', activeDevice: A4 })
    expect(store.activeType).toBe('fyj_meeting')
    expect(store.produceExtraParams(true)).toEqual({ deviceId: 'x-1', scene: 'fyj_meeting' })
    // Changing the device is enough: the watcher runs synchronously, so the tabs can be checked on
    // the next line. This model has no fyj_meeting, and its first tab takes over.
    store.activeDevice = 'Vessla A2 y-2'
    expect(store.activeTypeTabs.map(({ name }) => name)).toEqual(['fyj_voice', 'fyj_ocr'])
    expect(store.activeType).toBe('fyj_voice')
    // An unknown platform is read as undefined, which resetSearch then turns into "web".
    expect(readQuery({ platform: 'moon', timeFilter: 'month' })).toMatchObject({
      platform: undefined,
      timeFilter: 'month',
    })
  })
})
