import { describe, expect, it } from 'vitest'
import { createI18n } from 'vue-i18n'
import { enUS, type TextTree, zhCN } from '.'

const placeholder = /\{(\w+)\}/g

function leaves(tree: TextTree, prefix = ''): [key: string, text: string][] {
  return Object.entries(tree).flatMap(([name, value]) =>
    typeof value === 'string' ? [[prefix + name, value]] : leaves(value, `${prefix}${name}.`),
  )
}

const texts = { 'zh-cn': new Map(leaves(zhCN.message)), 'en-us': new Map(leaves(enUS.message)) }
const placeholders = (text = '') => [...text.matchAll(placeholder)].map(([, name]) => name).sort()

describe('the two languages', () => {
  it('hold the same texts with the same placeholders', () => {
    const outline = (locale: keyof typeof texts) =>
      Object.fromEntries([...texts[locale]].map(([key, text]) => [key, placeholders(text)]))
    expect(outline('en-us')).toEqual(outline('zh-cn'))
  })

  it.each(['image', 'video'] as const)('hold the same %s files, each its own', kind => {
    const files = (tree: TextTree, locale: string) =>
      leaves(tree).map(([key, path]) => [key, path.replace(`/${locale}/`, '/*/')])
    expect(files(enUS[kind], 'en-us')).toEqual(files(zhCN[kind], 'zh-cn'))
  })
})

describe.each(['zh-cn', 'en-us'] as const)('the %s texts', locale => {
  const i18n = createI18n({
    legacy: false,
    locale,
    fallbackLocale: 'zh-cn',
    messages: { 'zh-cn': { message: zhCN.message }, 'en-us': { message: enUS.message } },
  })

  it('show as they are written', () => {
    const shown = [...texts[locale]].map(([key, text]) => {
      const names = placeholders(text)
      return [
        key,
        i18n.global.t(`message.${key}`, Object.fromEntries(names.map(name => [name, `<${name}>`]))),
      ]
    })
    const written = [...texts[locale]].map(([key, text]) => [
      key,
      text.replace(placeholder, '<$1>'),
    ])
    expect(shown).toEqual(written)
  })

  it('show nothing for a value that is not given', () => {
    const shown = [...texts[locale].keys()].map(key => [key, i18n.global.t(`message.${key}`)])
    const written = [...texts[locale]].map(([key, text]) => [key, text.replace(placeholder, '')])
    expect(shown).toEqual(written)
  })
})

/** Keys that screens put together while running, by what they have in common. */
const families = {
  'shortcutSettings.action.': 'screenshotTranslate openClient openSi pauseSi stopSi',
  'screenshot.pinMenu.': `copyImage saveImage showContent showOriginal showTranslated copyText
    copyTranslatedText copyOriginalText copyBothText close`,
  'textTranslate.termExplanation.feedback.':
    'too_complex not_understood content_error format_error',
  'textTranslate.aiPolish.feedback.': 'style_mismatch content_error format_error',
  'textTranslate.aiPolish.style': 'Academic Formal Concise Colloquial',
  'userCenter.deviceManage.headsetOperationGuide.': `title touchTab voiceTab gesture left right hold3s
    interruptAi singleClick aiWake doubleClick playPause answerHangUp tripleClick previousTrack nextTrack
    swipe adjustVolume aiAssistant aiWakePhrase listenMusic playMusic pauseMusic switchTrack increaseVolume
    decreaseVolume phoneCall answerReject answerPhone hangUpPhone aiNotice acknowledge`,
  'aiSimultaneousInterpretation.floatingStatus.': 'leftEarDisconnected rightEarDisconnected',
  'aiSimultaneousInterpretation.meetingWaiting.': 'title description status',
  'aiSimultaneousInterpretation.meetingDisconnected.': 'title description status',
  'aiSimultaneousInterpretation.domains.': `general medical finance computer sports legal energy
    foreignTrade electricPower informationTechnology chemicalEngineering materialsScience automotive
    shipbuilding roadEngineering artsMedia education manufacturing`,
}

describe('every text that a screen asks for exists', () => {
  const known = [...texts['zh-cn'].keys()]
  const images = leaves(zhCN.image).map(([key]) => key)
  const sources = import.meta.glob<string>(
    ['../../screens/**/*.{ts,vue}', '!../../screens/**/*.test.ts'],
    { query: '?raw', import: 'default', eager: true },
  )

  const sections = Object.keys(zhCN.message)
  const literal = /(\b(?:localeMsg|globalLocaleMsg)\(\s*)?(['`])([\w.-]+)(?:\2(\s*\+)?|\$\{)/g

  function isMissing([match, asked, , key = '', plus]: RegExpExecArray) {
    if (plus || match.endsWith('${')) return !known.some(other => other.startsWith(key))
    if (known.includes(key)) return false
    const isGroup = known.some(other => other.startsWith(`${key}.`))
    return !!asked || !(isGroup || images.includes(key))
  }

  it('when its key is written in the source', () => {
    const missing = Object.entries(sources).flatMap(([file, source]) =>
      [...source.matchAll(literal)]
        // Tables of the code hold keys too, so whatever begins like a key counts as one.
        .filter(([, asked, , key]) => asked || sections.some(name => key?.startsWith(`${name}.`)))
        .filter(isMissing)
        .map(([, , , key]) => `${file}: ${key}`),
    )
    expect(missing).toEqual([])
  })

  it('when its key is put together', () => {
    const composed = Object.entries(families).flatMap(([start, ends]) =>
      ends.split(/\s+/).map(end => start + end),
    )
    expect(composed.filter(key => !known.includes(key))).toEqual([])
  })
})
