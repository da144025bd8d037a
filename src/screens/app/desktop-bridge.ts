import { desktopBridge } from '../foundation/bridge'

/** For components that are nothing without the shell. */
export function useDesktopBridge() {
  if (!desktopBridge) throw new Error('desktopBridge is missing: this page runs outside the shell')
  return desktopBridge
}
