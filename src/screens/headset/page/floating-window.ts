import { desktopBridge } from '../../foundation/bridge'
import { showFailure } from '../../foundation/failure'
import { toast } from '../../foundation/toast'
import { useAiSimulSessionStore } from '../session/session-store'

type Engine = NonNullable<typeof desktopBridge>['aiSimultaneousInterpretation']

/** Answers whether it went well; a failure is shown. */
async function attempt(action: (engine: Engine) => ReturnType<Engine['closeFloatingWindow']>) {
  const engine = desktopBridge?.aiSimultaneousInterpretation
  if (!engine) return false
  try {
    const result = await action(engine)
    if (!result.ok) toast.error(result.error.message)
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
