/*
 * Holds the overlay's state and lets it change only along the listed followers. A refused step
 * leaves the state alone, logs a warning and answers false, so callers can stop there.
 */
import { readonly, ref } from 'vue'

export type OverlayState = 'idle' | 'selecting' | 'translating' | 'done'

const followers: Record<OverlayState, readonly OverlayState[]> = {
  idle: ['selecting', 'translating'],
  selecting: ['idle', 'translating'],
  translating: ['done', 'idle'],
  done: ['translating', 'idle'],
}

export function useStateMachine() {
  const state = ref<OverlayState>('idle')

  /** Answers whether the page may go there from where it is. */
  function transition(next: OverlayState) {
    // Staying in the same state is allowed, which lets a new translation start while one is
    // running.
    if (next !== state.value && !followers[state.value].includes(next)) {
      console.warn(`[overlay] invalid transition: ${state.value} → ${next}`)
      return false
    }
    state.value = next
    return true
  }

  return { state: readonly(state), transition }
}

export type StateMachine = ReturnType<typeof useStateMachine>
