import type { Rectangle } from 'electron'
import type { Target } from '../chromium'

export interface WindowState {
  bounds: Rectangle
  visible: boolean
  minimized: boolean
  maximized: boolean
  fullScreen: boolean
  focused: boolean
}

/** How a window wants to look to the window manager. */
export interface WindowLook {
  frame: boolean
  transparent: boolean
  resizable: boolean
  focusable: boolean
  skipTaskbar: boolean
  alwaysOnTop: boolean
  ignoreMouse: boolean
  /** The page goes on while the window is minimised. */
  alwaysDrawn: boolean
  opacity: number
  minimumSize: [width: number, height: number]
}

/** The window on the screen, as the system at hand can be told and asked about it. */
export interface Surface {
  /** The browser has made the window; what was asked for before takes effect now. */
  attach(target: Target): Promise<void>
  detach(): void
  setBounds(bounds: Rectangle): void
  show(activate: boolean): void
  hide(): void
  focus(): void
  blur(): void
  minimize(): void
  maximize(): void
  setFullScreen(on: boolean): void
  /** Back from minimised, else from maximised. */
  restore(): void
  setLook(look: WindowLook): void
  /** The page of a transparent window looks different now. */
  reshape(): Promise<void>
}

export type ReportState = (change: Partial<WindowState>) => void
