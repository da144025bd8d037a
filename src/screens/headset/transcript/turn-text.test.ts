/*
 * Checks which lines of a turn appear for each display choice, and in which language, with `...`
 * standing in for words still missing.
 */
import { expect, it } from 'vitest'
import type { AiSimulTranscriptItem } from '@/shell/bridge/contract'
import { linesOf, linesOfGreeting } from './turn-text'

/**
 * The languages are plain `s` and `t`, so an expected `Hi t` reads as the translation's text. The
 * cast allows for the fields that are left out.
 */
const turn = (side: 'local' | 'remote', sourceText: string, translatedText: string) =>
  ({ side, sourceText, translatedText, sourceLang: 's', targetLang: 't' }) as AiSimulTranscriptItem

it.each([
  ['both languages', 'bilingual', turn('remote', 'Hi', ''), ['Hi s', '... t']],
  ["the other party's words", 'source', turn('remote', 'Hi', '嗨'), ['Hi s']],
  ["the user's words in the other party's language", 'source', turn('local', '嗨', 'Hi'), ['Hi t']],
  ["the user's words", 'target', turn('local', '嗨', 'Hi'), ['嗨 s']],
  ['the words while their translation is missing', 'target', turn('remote', 'Hi', ''), ['Hi s']],
  ['that something is being said', 'source', turn('remote', '', ''), ['... s']],
] as const)('shows %s', (_, display, item, lines) => {
  expect(linesOf(item, display).map(({ text, lang }) => `${text} ${lang}`)).toEqual(lines)
})

it('shows of a greeting what there is', () => {
  // The empty source line is dropped, not hinted at with `...`.
  expect(linesOfGreeting(turn('local', '', 'Hello'))).toMatchObject([{ text: 'Hello' }])
})
