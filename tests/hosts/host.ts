import type { Page } from 'playwright-core'
import type { SimulatedDisplay } from '../../host/screen'

export interface WindowState {
  url: string
  bounds: { x: number; y: number; width: number; height: number }
  visible: boolean
  minimized: boolean
  maximized: boolean
  fullScreen: boolean
  focused: boolean
}

export interface TrayState {
  toolTip: string
  items: { label: string; type: string; accelerator?: string; enabled: boolean }[]
}

/** What tests ask of the application from outside, as the system or the user would. */
export interface Shell {
  /** The system's own quit command. */
  quit(): Promise<void>
  /** Ends the application without asking its pages. */
  end(): Promise<void>
  /** Everything ends at once, as when the power fails. */
  kill(): Promise<void>
  /** A click on the application's icon in the dock. */
  activate(): Promise<void>
  /** Web addresses and files that were handed to other programs. */
  opened(): Promise<{ links: string[]; paths: string[] }>
  /** All windows; the hidden ones too. */
  windows(): Promise<WindowState[]>
  /** The window manager closes the window whose address contains the text. */
  close(page: string): Promise<void>
  /** Ends the process of the page whose address contains the text. */
  crash(page: string): Promise<void>
  /** What the next dialog answers: a button's index, paths, or nothing when it is cancelled. */
  answer(answer: number | string[] | null): Promise<void>
  /** Presses a global shortcut, named as the application registered it. */
  press(accelerator: string): Promise<void>
  /** The icons in the menu bar, with their menus. */
  trays(): Promise<TrayState[]>
  chooseInTray(label: string): Promise<void>
  /** The user switches the system's appearance. */
  dark(on: boolean): Promise<void>
  /** Windows logs the user off, or shuts down. */
  endSession(): Promise<void>
  /** The user allows or forbids to capture the screen, as macOS asks. */
  screenAccess(isGranted: boolean): Promise<void>
  /** Whether windows of the application hide the Dock of macOS. */
  isDockHidden(): Promise<boolean>
  /** Divides the screen into displays; those that are missing now have been unplugged. */
  displays(displays: SimulatedDisplay[]): Promise<void>
  /** The computer goes to sleep, or wakes. */
  power(event: 'suspend' | 'resume'): Promise<void>
}

export interface StartOptions {
  /** The main script, or the application's folder. */
  main: string
  args: string[]
  env: Record<string, string>
  /** Digest of the local service's key, which the pages are to trust. */
  trustedKey?: string
  userData: string
}

/** The application as a running process, whichever host it runs in. */
export interface Process {
  shell: Shell
  pages(): Page[]
  output(): string
  exited: Promise<number | null>
  kill(): void
}
