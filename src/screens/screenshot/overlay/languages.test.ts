/*
 * Runs the language choices and the option list against fixed examples. Each pair is written as
 * "source target", split, put through one of the three functions and joined again, so a row reads
 * as before, action, code and after. The second test switches the shared locale, so it is set back
 * to zh-cn after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { i18n } from '../../foundation/locales'
import {
  chooseSource,
  chooseTarget,
  languageLabel,
  languageOptions,
  type Pair,
  swapLanguages,
} from './languages'

const { locale } = i18n.global
afterEach(() => {
  locale.value = 'zh-cn'
})

const choices: Record<string, (pair: Pair, code: string) => Pair> = {
  source: chooseSource,
  target: chooseTarget,
  swap: swapLanguages,
}

// Picking the language that the other side already holds swaps the two, as in the second and third
// rows. The code is empty for a swap, which takes only the pair.
it.each([
  ['fr-FR de-DE', 'source', 'ja-JP', 'ja-JP de-DE'],
  ['fr-FR de-DE', 'source', 'de-DE', 'de-DE fr-FR'],
  ['fr-FR de-DE', 'target', 'fr-FR', 'de-DE fr-FR'],
  ['fr-FR de-DE', 'target', 'de-DE', 'fr-FR de-DE'],
  ['fr-FR de-DE', 'source', 'lang-Auto', 'lang-Auto de-DE'],
  ['lang-Auto en-US', 'source', 'en-US', 'en-US cmn-Hans-CN'],
  ['lang-Auto cmn-Hans-CN', 'source', 'cmn-Hans-CN', 'cmn-Hans-CN en-US'],
  ['lang-Auto cmn-Hans-CN', 'target', 'ja-JP', 'lang-Auto ja-JP'],
  ['fr-FR de-DE', 'swap', '', 'de-DE fr-FR'],
  ['lang-Auto cmn-Hans-CN', 'swap', '', 'cmn-Hans-CN en-US'],
  ['lang-Auto ja-JP', 'swap', '', 'ja-JP cmn-Hans-CN'],
])('%s, %s %s: %s', (before, choice, code, after) => {
  const [sourceLang = '', targetLang = ''] = before.split(' ')
  const pair = choices[choice]!({ sourceLang, targetLang }, code)
  expect(`${pair.sourceLang} ${pair.targetLang}`).toBe(after)
})

it('names the languages in the order of the interface', () => {
  // A function, because the labels must be read again once the locale has changed.
  const labels = () => languageOptions().map(({ label }) => label)
  expect(labels()).toHaveLength(31)
  expect([labels()[0], labels()[4], labels()[30]]).toEqual(['阿拉伯语', '德语', '中文'])
  locale.value = 'en-us'
  expect([labels()[0], labels()[3], labels()[30]]).toEqual(['Arabic', 'Chinese', 'Vietnamese'])
  expect(['lang-Auto', 'pt-PT', 'xx-XX'].map(languageLabel)).toEqual([
    'Auto detect',
    'Portuguese',
    'xx-XX',
  ])
})
