/** Keeps the interpretation's state equal in the main window and the floating subtitle window. */
import type { WebContents } from 'electron'
import type { SiState } from '../bridge/contract'
import { serve } from '../bridge/serve'
import { isCloseAsked } from '../close-protocol'
import { bringForward, broadcast, mainWindow, minimize, sendTo } from '../windows'
import { getRecorderService } from './recorder-service'
import { openFloatingSubtitleWindow, subtitleWindow, tellMouseInside } from './subtitle-window'

const siState: SiState = {}

const changes = {
  subtitle: 'si.onSubtitleChange',
  caption: 'si.onCaptionChange',
  runtime: 'si.onRuntimeChange',
  form: 'si.onFormChange',
} as const

function update<Field extends keyof SiState>(field: Field) {
  return (value: NonNullable<SiState[Field]>, sender: WebContents) => {
    siState[field] = value
    broadcast(changes[field], value as never, sender, [mainWindow(), subtitleWindow()])
  }
}

export function serveSubtitleRelay() {
  serve('si', {
    openFloating(payload) {
      if (payload?.subtitle) siState.subtitle = payload.subtitle
      if (payload?.caption) siState.caption = payload.caption
      // The recording may have been ended before its page could ask for them.
      if (getRecorderService().getStatus() === 'idle') return
      openFloatingSubtitleWindow(siState)
      // The main window may be asking whether to quit.
      if (!isCloseAsked()) minimize(mainWindow(), () => subtitleWindow() !== undefined)
    },
    closeFloating() {
      const window = subtitleWindow()
      if (!window) return
      window.close()
      bringForward(mainWindow())
    },
    minimizeFloating: () => subtitleWindow()?.minimize(),
    setLocked: locked => subtitleWindow()?.setResizable(!locked),
    restoreMainWindow: () => bringForward(mainWindow()),
    navigateMainWindow(target) {
      if (typeof target?.path !== 'string' || !target.path) return
      sendTo(mainWindow(), 'si.onNavigateMainWindow', target)
    },
    updateSubtitle: update('subtitle'),
    updateCaption: update('caption'),
    updateRuntime: update('runtime'),
    updateForm: update('form'),
    getState: () => siState,
    onMouseInsideChange(isListening) {
      if (isListening) tellMouseInside()
    },
  })
}
