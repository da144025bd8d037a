/*
 * Keeps the greeting switch in localStorage and fetches the greeting texts for a language pair
 * when it is on.
 */
import { ref, watch } from 'vue'
import type { AiSimulGreetingOptions } from '@/shell/bridge/contract'
import { store } from '../../foundation/storage'
import { queryAiSimulGreeting } from '../api'

const GREETING_ENABLED_STORAGE_KEY = 'ai_simul_greeting_enabled'

/** Whether, and in which words, the other party hears that the call is translated. */
export function useGreeting() {
  // Only a stored "false" turns it off; a missing entry means on.
  const greetingEnabled = ref(localStorage.getItem(GREETING_ENABLED_STORAGE_KEY) !== 'false')
  watch(greetingEnabled, enabled => store(GREETING_ENABLED_STORAGE_KEY, `${enabled}`))

  // A failed query becomes undefined, so a missing text does not reject greetingFor.
  const textFor = (langCode: string) => queryAiSimulGreeting(langCode).catch(() => undefined)

  async function greetingFor(source: string, target: string): Promise<AiSimulGreetingOptions> {
    const enabled = greetingEnabled.value
    if (!enabled) return { enabled }
    const [text, localText] = await Promise.all([textFor(source), textFor(target)])
    return { enabled, text, localText }
  }

  return { greetingEnabled, greetingFor }
}
