/*
 * Sends usage events through one shared reporter, with details read from the interpretation store
 * at the moment of the call. Begin and end describe languages and subtitle style, a change of
 * display mode adds only the languages, and a pause adds nothing.
 */
import type { SiSubtitleConfig } from '@/shell/bridge/contract'
import { reporter } from '../foundation/reporter'
import { useSimultaneousInterpretationStore } from './interpretation-store'

/** Tells the collector what the user did with an interpretation, from either window. */
export const reportInterpretation = reporter('N001')

function describeLanguages() {
  const { sourceLang, targetLang } = useSimultaneousInterpretationStore().form
  return { original_language: sourceLang, result_language: targetLang }
}

/** The floating window doesn't say where the sound came from. */
function describeInterpretation({ withSource = true } = {}) {
  const { form, subtitle } = useSimultaneousInterpretationStore()
  // Both sources together are reported as mixed; with the system sound off the answer is mic,
  // whatever the microphone's setting.
  const { system, mic } = form.audioSourceConfig
  return {
    ...describeLanguages(),
    display_mode: subtitle.displayMode,
    ...(withSource && { source_type: system && mic ? 'mixed' : system ? 'system' : 'mic' }),
    background_color: subtitle.bgColor,
    transparency_mode: `${subtitle.bgOpacity}`,
    font_color: subtitle.fontColor,
    font_type: subtitle.fontFamily,
    font_size: `${subtitle.fontSize}`,
    font_outline: `${subtitle.fontStroke}`,
  }
}

export const reportBegin = () =>
  reportInterpretation('click_AIvantra_begin', describeInterpretation())

/**
 * Without options the source is included. With withSource false, the spread adds nothing and the
 * source_type key is absent.
 */
export const reportEnd = (options?: { withSource: boolean }) =>
  reportInterpretation('click_AIvantra_end', describeInterpretation(options))

export const reportPause = () => reportInterpretation('click_AIvantra_pause')

const MODE_EVENTS = {
  bilingual: 'click_AIvantra_bilingual',
  target: 'click_AIvantra_result',
  source: 'click_AIvantra_original',
} as const

/**
 * The mode comes from the caller, so the event doesn't depend on whether the store has already
 * changed.
 */
export const reportDisplayMode = (mode: SiSubtitleConfig['displayMode']) =>
  reportInterpretation(MODE_EVENTS[mode], describeLanguages())
