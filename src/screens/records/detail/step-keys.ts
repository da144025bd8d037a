import { useEventListener } from '@vueuse/core'
import { isMac } from '../../foundation/locales'

const LATCH = 300

const keys: Partial<Record<string, 'previous' | 'next'>> = {
  '[': 'previous',
  ']': 'next',
}
/** With the option key held, macOS gives other characters than the keys show. */
const macKeys: typeof keys = {
  ...keys,
  '{': 'previous',
  '}': 'next',
  BracketLeft: 'previous',
  BracketRight: 'next',
}

export const stepKeyNames = (isOnMac = isMac()) =>
  isOnMac ? { previous: '⌥ + ⌘ + [', next: '⌥ + ⌘ + ]' } : { previous: 'Ctrl + [', next: 'Ctrl +]' }

/** Steps with the keyboard, at most once within 300 ms. */
export function useStepKeys(isListening: () => boolean, step: (side: 'previous' | 'next') => void) {
  let isLatched = false
  useEventListener('keydown', event => {
    const { key, code, altKey, metaKey, ctrlKey } = event
    const isHeld = isMac() ? altKey && metaKey : ctrlKey
    const side = isMac() ? (macKeys[key] ?? macKeys[code]) : keys[key]
    if (!isHeld || !side || isLatched || !isListening()) return
    event.preventDefault()
    isLatched = true
    setTimeout(() => {
      isLatched = false
    }, LATCH)
    step(side)
  })
}
