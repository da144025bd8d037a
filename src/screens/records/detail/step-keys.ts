import { useEventListener } from '@vueuse/core'
import { isMac } from '../../foundation/locales'

const LATCH = 300

/** With the option key held, or on a keyboard without Latin letters, the keys give other characters. */
const keys: Partial<Record<string, 'previous' | 'next'>> = {
  '[': 'previous',
  ']': 'next',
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
    const side = keys[key] ?? keys[code]
    if (!isHeld || !side || isLatched || !isListening()) return
    event.preventDefault()
    isLatched = true
    setTimeout(() => {
      isLatched = false
    }, LATCH)
    step(side)
  })
}
