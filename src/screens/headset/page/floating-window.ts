import { desktopBridge } from '../../foundation/bridge'
import { showFailure } from '../../foundation/failure'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { useAiSimulSessionStore } from '../session/session-store'

type Engine = NonNullable<typeof desktopBridge>['aiSimultaneousInterpretation']

const text = (key: string) =>
  useI18nMessageGlobal().globalLocaleMsg(`aiSimultaneousInterpretation.${key}`)

/** Answers whether it went well; a failure is shown. */
async function attempt(action: (engine: Engine) => ReturnType<Engine['closeFloatingWindow']>) {
  const engine = desktopBridge?.aiSimultaneousInterpretation
  if (!engine) return false
  try {
    const result = await action(engine)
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
