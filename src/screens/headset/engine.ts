import { desktopBridge } from '../foundation/bridge'

/** The session in the shell. */
export function useEngine() {
  const engine = desktopBridge?.aiSimultaneousInterpretation
  if (!engine) throw new Error('AI simultaneous interpretation is unavailable')
  return engine
}
