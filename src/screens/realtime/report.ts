import type { SiSubtitleConfig } from '@/shell/bridge/contract'
import { reporter } from '../foundation/reporter'
import { useSimultaneousInterpretationStore } from './interpretation-store'

/** Tells the collector what the user did with an interpretation, from either window. */
export const reportInterpretation = reporter('N001')

function describeLanguages() {
  const { sourceLang, targetLang } = useSimultaneousInterpretationStore().form
  return { original_language: sourceLang, result_language: targetLang }
}

function describeSource() {
  const { system, mic } = useSimultaneousInterpretationStore().form.audioSourceConfig
  return system && mic ? 'mixed' : system ? 'system' : 'mic'
}

function describeStyle() {
  const { subtitle } = useSimultaneousInterpretationStore()
  return {
    background_color: subtitle.bgColor,
    transparency_mode: `${subtitle.bgOpacity}`,
    font_color: subtitle.fontColor,
    font_type: subtitle.fontFamily,
    font_size: `${subtitle.fontSize}`,
    font_outline: `${subtitle.fontStroke}`,
  }
}

const displayMode = () => useSimultaneousInterpretationStore().subtitle.displayMode

export function reportBegin() {
  reportInterpretation('click_AIvantra_begin', {
    ...describeLanguages(),
    display_mode: displayMode(),
    source_type: describeSource(),
    ...describeStyle(),
  })
}

/** The floating window doesn't say where the sound came from. */
export function reportEnd({ withSource }: { withSource: boolean }) {
  reportInterpretation('click_AIvantra_end', {
    ...describeLanguages(),
    display_mode: displayMode(),
    ...(withSource && { source_type: describeSource() }),
    ...describeStyle(),
  })
}

export const reportPause = () => reportInterpretation('click_AIvantra_pause')

const MODE_EVENTS = {
  bilingual: 'click_AIvantra_bilingual',
  target: 'click_AIvantra_result',
  source: 'click_AIvantra_original',
} as const

export const reportDisplayMode = (mode: SiSubtitleConfig['displayMode']) =>
  reportInterpretation(MODE_EVENTS[mode], describeLanguages())
