/*
 * Turns the state of a pinned picture into the entries of its menu. Entries carry a key for their
 * label and describe their action as data, so nothing is run or translated here. The text entries
 * appear only when there is some text, and those lacking theirs are disabled.
 */
import type { PinMenuAction, PinMenuState } from '@/shell/bridge/contract'

export interface PinMenuEntry {
  key: string
  i18nKey: string
  type: 'normal' | 'danger'
  /** What a click does; absent where the entry only opens its children. */
  action?: PinMenuAction
  children?: PinMenuEntry[]
  checked: boolean
  disabled: boolean
}

/**
 * The rest is spread last, so it overrides the defaults. The key also makes the label's key: close
 * becomes screenshot.pinMenu.close.
 */
const entry = (key: string, rest: Partial<PinMenuEntry>): PinMenuEntry => ({
  key,
  i18nKey: `screenshot.pinMenu.${key}`,
  type: 'normal',
  checked: false,
  disabled: false,
  ...rest,
})

/**
 * With an original text alone, only copying the original is enabled; copying both needs both
 * texts.
 */
function textEntries({ showing, hasOriginalText, hasTranslatedText }: PinMenuState) {
  return [
    entry('showContent', {
      children: [
        entry('showOriginal', {
          action: { type: 'toggleShowing', to: 'original' },
          checked: showing === 'original',
        }),
        entry('showTranslated', {
          action: { type: 'toggleShowing', to: 'translated' },
          checked: showing === 'translated',
        }),
      ],
    }),
    entry('copyText', {
      children: [
        entry('copyTranslatedText', {
          action: { type: 'copyText', format: 'translated' },
          disabled: !hasTranslatedText,
        }),
        entry('copyOriginalText', {
          action: { type: 'copyText', format: 'original' },
          disabled: !hasOriginalText,
        }),
        entry('copyBothText', {
          action: { type: 'copyText', format: 'both' },
          disabled: !hasOriginalText || !hasTranslatedText,
        }),
      ],
    }),
  ]
}

export function buildMenu(state: PinMenuState) {
  // One text is enough to show the whole group.
  const hasText = state.hasOriginalText || state.hasTranslatedText
  return [
    entry('copyImage', { action: { type: 'copyImage' } }),
    entry('saveImage', { action: { type: 'saveImage' } }),
    ...(hasText ? textEntries(state) : []),
    entry('close', { action: { type: 'close' }, type: 'danger' }),
  ]
}
