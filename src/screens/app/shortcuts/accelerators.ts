/** Key combinations as texts: "Control+Alt+S". */
import type { ShortcutAction, Shortcuts } from '@/shell/bridge/contract'
import { isMac } from '../../foundation/locales'

/** In the order in which they are shown. */
export const SHORTCUT_ACTIONS: readonly ShortcutAction[] = [
  'screenshotTranslate',
  'openClient',
  'openSi',
  'pauseSi',
  'stopSi',
]

export function getDefaultShortcuts(): Shortcuts {
  const modifiers = isMac() ? 'Control+Command' : 'Control+Alt'
  return {
    screenshotTranslate: 'F1',
    openClient: `${modifiers}+S`,
    openSi: `${modifiers}+D`,
    pauseSi: `${modifiers}+X`,
    stopSi: `${modifiers}+C`,
  }
}

type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

const SPECIAL_KEY_MAP: Readonly<Record<string, string>> = {
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  Enter: 'Return',
  ' ': 'Space',
  Escape: 'Esc',
  Backspace: 'Backspace',
  Tab: 'Tab',
  Delete: 'Delete',
  '+': 'Plus',
}

const isFunctionKey = (key: string) => /^F\d{1,2}$/.test(key)

/** Nothing for modifiers, and for keys that can't be part of a combination. */
function nameOf({ key, code }: Press) {
  // macOS registers places, and no system a character of a layout without Latin letters.
  const isPlace = isMac() || key > '~' || key === 'Dead'
  const place = isPlace && /^(?:Key|Digit)(.)$/.exec(code)?.[1]
  if (place) return place
  if (/^[a-z]$/i.test(key)) return key.toUpperCase()
  if (isFunctionKey(key)) return key
  return SPECIAL_KEY_MAP[key] ?? (key.length === 1 ? key : undefined)
}

const modifiersOf = ({ ctrlKey, metaKey, altKey, shiftKey }: Press) => [
  ...(ctrlKey ? ['Control'] : []),
  ...(metaKey ? ['Command'] : []),
  ...(altKey ? ['Alt'] : []),
  ...(shiftKey ? ['Shift'] : []),
]

export const hasModifier = (press: Press) => modifiersOf(press).length > 0

/** The combination that is held; nothing while it is none: only a function key may stand alone. */
export function eventToAccelerator(press: Press) {
  const key = nameOf(press)
  if (!key || !(hasModifier(press) || isFunctionKey(key))) return
  return [...modifiersOf(press), key].join('+')
}

const MAC_SYMBOL_MAP: Readonly<Record<string, string>> = {
  Control: '⌃',
  Command: '⌘',
  Cmd: '⌘',
  Alt: '⌥',
  Option: '⌥',
  Shift: '⇧',
}

const WIN_SYMBOL_MAP: Readonly<Record<string, string>> = { Control: 'Ctrl', Command: 'Win' }

/** As the keyboards of the system are labelled. */
export function formatForDisplay(accelerator: string) {
  const symbols = isMac() ? MAC_SYMBOL_MAP : WIN_SYMBOL_MAP
  const parts = accelerator.split('+').map(part => symbols[part] ?? part)
  return parts.join(isMac() ? '' : '+')
}
