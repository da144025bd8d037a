import type {
  DesktopBridge,
  SiFormConfig,
  SiRuntimeState,
  SiState,
  SiSubtitleConfig,
} from '@/shell/bridge/contract'
import { bindCrossWindowSync } from '../foundation/cross-window-sync'

interface SharedRecords {
  subtitle: SiSubtitleConfig
  form: SiFormConfig
  runtime: SiRuntimeState
  /** The runtime as the recorder and the other window know it. */
  pullRuntime: () => Promise<Partial<SiRuntimeState>>
  isFloatingWindow: boolean
}

/** Keeps the interpretation's records equal in the main window and the floating subtitle window. */
export function shareState(
  si: DesktopBridge['si'],
  { subtitle, form, runtime, pullRuntime, isFloatingWindow }: SharedRecords,
) {
  /** Everything arrives together when the floating window opens, and in parts from then on. */
  const alsoAtOpening =
    <Part extends 'subtitle' | 'form' | 'runtime'>(
      part: Part,
      subscribe: (listener: (patch: NonNullable<SiState[Part]>) => void) => () => void,
    ) =>
    (listener: (patch: SiState[Part]) => void) => {
      const ends = [subscribe(listener), si.onInitPayload(state => listener(state[part]))]
      return () => {
        for (const end of ends) end()
      }
    }

  bindCrossWindowSync({
    state: subtitle,
    push: si.updateSubtitle,
    subscribe: alsoAtOpening('subtitle', si.onSubtitleChange),
    pull: async () => (await si.getState()).subtitle,
  })
  // Before the status, so that nothing looks like a change made during a recording.
  bindCrossWindowSync({
    state: form,
    push: si.updateForm,
    subscribe: alsoAtOpening('form', si.onFormChange),
    pull: async () => (await si.getState()).form,
  })
  bindCrossWindowSync({
    state: runtime,
    // What the floating window does reaches the main window through the recorder, with its outcome.
    push: isFloatingWindow ? () => {} : si.updateRuntime,
    subscribe: alsoAtOpening('runtime', si.onRuntimeChange),
    pull: pullRuntime,
  })
}
