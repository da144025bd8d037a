import type { DesktopBridge } from '@/shell/bridge/contract'

export type { DesktopBridge }

/** The shell's operations; absent when a page runs in a plain browser. */
export const desktopBridge = (globalThis as { desktopBridge?: DesktopBridge }).desktopBridge

export const isDesktopApp = desktopBridge !== undefined
