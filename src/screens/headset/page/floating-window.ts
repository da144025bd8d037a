import { showFailure } from '../../foundation/failure'
import { toast } from '../../foundation/toast'
import { useEngine } from '../engine'
import { useAiSimulSessionStore } from '../session/session-store'
import { text } from '../text'

type Engine = ReturnType<typeof useEngine>

/** Answers whether it went well; a failure is shown. */
async function attempt(action: (engine: Engine) => ReturnType<Engine['closeFloatingWindow']>) {
  try {
    const result = await action(useEngine())
    // All that the shell refuses is a window for a session that has not begun.
    if (!result.ok) toast.error(text('subtitleWindowBeforeStart'))
    return result.ok
  } catch (error) {
    showFailure(error)
    return false
  }
}

export function openFloatingWindow() {
  const { displayLanguage, displayContent } = useAiSimulSessionStore()
  return attempt(engine => engine.openFloatingWindow({ displayLanguage, displayContent }))
}

export const toggleFloatingWindow = () =>
  useAiSimulSessionStore().floatingWindowVisible
    ? attempt(engine => engine.closeFloatingWindow())
    : openFloatingWindow()
