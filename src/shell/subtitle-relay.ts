/** Keeps the interpretation's state equal in the main window and the floating subtitle window. */
import type { BrowserWindow, WebContents } from 'electron'
import type { SiState } from './bridge/contract'
import { serve } from './bridge/serve'
import { bringForward, broadcast, mainWindow, minimize, sendTo } from './windows'

/** The floating subtitle window as the relay needs it. */
export interface SubtitleWindow {
  current(): BrowserWindow | undefined
  open(): void
  close(): void
  minimize(): void
  /** Sends its page `si.onMouseInsideChange` as things stand, for a page that has begun to listen. */
  tellMouseInside(): void
}

let subtitles: SubtitleWindow | undefined

export function setSubtitleWindow(window: SubtitleWindow) {
  subtitles = window
}

const state: SiState = {}

/** The state as it stands now, for a window that opens. */
export const subtitleState = () => ({ ...state })

const changes = {
  subtitle: 'si.onSubtitleChange',
  caption: 'si.onCaptionChange',
  runtime: 'si.onRuntimeChange',
  form: 'si.onFormChange',
} as const

function update<Field extends keyof SiState>(field: Field) {
  return (value: NonNullable<SiState[Field]>, sender: WebContents) => {
    state[field] = value
    broadcast(changes[field], value as never, sender, [mainWindow(), subtitles?.current()])
  }
}

export function serveSubtitleRelay() {
  serve('si', {
    openFloating(payload) {
      if (payload?.subtitle) state.subtitle = payload.subtitle
      if (payload?.caption) state.caption = payload.caption
      if (!subtitles) return
      subtitles.open()
      minimize(mainWindow())
    },
    closeFloating: () => subtitles?.close(),
    minimizeFloating: () => subtitles?.minimize(),
    setLocked: locked => subtitles?.current()?.setResizable(!locked),
    restoreMainWindow: () => bringForward(mainWindow()),
    navigateMainWindow(target) {
      if (typeof target?.path !== 'string' || !target.path) return
      sendTo(mainWindow(), 'si.onNavigateMainWindow', target)
    },
    updateSubtitle: update('subtitle'),
    updateCaption: update('caption'),
    updateRuntime: update('runtime'),
    updateForm: update('form'),
    getState: subtitleState,
    onMouseInsideChange(isListening) {
      if (isListening) subtitles?.tellMouseInside()
    },
  })
}
