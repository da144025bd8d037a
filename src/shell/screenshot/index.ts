/** Connects screenshot translation with the pages. */
import { BrowserWindow } from 'electron'
import { serve } from '../bridge/serve'
import { isAppQuitAllowed } from '../close-protocol'
import { heardByMainPage } from '../main-page'
import { mainWindow, sendTo } from '../windows'
import {
  claimSelection,
  closeOverlay,
  hideMainForCapture,
  overlayWindows,
  sendInitPayload,
  showMainAfterCapture,
  showOverlay,
  startScreenshot,
} from './capture-session'
import { readScreenshotConfig, saveScreenshotConfig } from './config'
import { copyImage, saveImage } from './image'
import { closePins, getPinManager } from './pin-manager'
import { cancelTranslate, translateImage } from './translate-image'

export { closeOverlay, showMainAfterCapture }

/**
 * Does nothing while the quit is not allowed yet, so a quit that is held back leaves the pins on
 * the desktop.
 */
export function closePinsAtQuit() {
  if (isAppQuitAllowed()) closePins()
}

export function registerScreenshotIPC() {
  serve('screenshot', {
    start: startScreenshot,
    close(_, sender) {
      // Its page ends an open capture when the login has run out, and says so.
      if (sender === mainWindow()?.webContents) showMainAfterCapture()
      closeOverlay()
    },
    claimSelection,
    requestInit: sendInitPayload,
    overlayReady: showOverlay,
    hideMainForCapture,
    getConfig: readScreenshotConfig,
    saveConfig: async config => ({ ok: await saveScreenshotConfig(config) }),
    translate: translateImage,
    cancelTranslate,
    onRequestStart: heardByMainPage('screenshot.onRequestStart'),
  })

  // The first call constructs the manager, which listens to Electron's screen module. That module
  // can be used only after the app is ready, so this function has to run after that too.
  const pins = getPinManager()
  const menu = pins.menuManager
  serve('pin', {
    create(payload) {
      const id = pins.create(payload)
      if (!id) return { ok: false, reason: 'limit-reached' }
      // Only once the pin exists: at the limit the overlay stays open and the caller gets the
      // reason instead.
      closeOverlay()
      return { ok: true, id }
    },
    close: id => pins.close(id),
    closeAll: () => pins.closeAll(),
    getCount: () => ({ count: pins.getCount() }),
    saveImage: ({ dataUrl, defaultName }, sender) =>
      saveImage(BrowserWindow.fromWebContents(sender)!, dataUrl, defaultName),
    copyImage: ({ dataUrl }) => copyImage(dataUrl),
    showMenu: ({ pinId }) => pins.showContextMenu(pinId),
    resize: ({ id, width, height }) => pins.resize(id, width, height),
    move: ({ id, deltaX, deltaY }) => pins.move(id, deltaX, deltaY),
    // The payload goes out when the page starts to listen; sent before that, it would be lost. The
    // end of listening needs no answer.
    onInitPayload: (isListening, sender) => {
      if (isListening) pins.sendInitPayload(sender)
    },
    menu: {
      ready({ pinId }, sender) {
        // Undefined when the menu has closed or now belongs to another pin; a page that reports
        // late then gets nothing.
        const state = menu.stateFor(pinId)
        if (state) sendTo(BrowserWindow.fromWebContents(sender), 'pin.menu.onInitData', state)
      },
      action: ({ pinId, action }) => menu.handleAction(pinId, action),
      close: () => menu.close(),
      // Answers null when no menu is open.
      queryEdge: ({ anchorRect, menuSize }) => menu.placeSubmenu(anchorRect, menuSize),
    },
  })
  // The manager holds one listener, so another call would replace this one. It runs when a pin
  // opens and after one has closed.
  pins.setOnCountChanged(() => {
    const count = pins.getCount()
    for (const window of overlayWindows()) sendTo(window, 'pin.onCountChanged', { count })
  })
}
