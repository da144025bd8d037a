import type { DesktopBridge } from '@/shell/bridge/contract'

export type { DesktopBridge }

/** The shell's operations; absent when a page runs in a plain browser. */
export const desktopBridge = (globalThis as { desktopBridge?: DesktopBridge }).desktopBridge

export const isDesktopApp = desktopBridge !== undefined

/** For what is nothing without the shell. */
export function useDesktopBridge() {
  if (!desktopBridge) throw new Error('desktopBridge is missing: this page runs outside the shell')
  return desktopBridge
}
