import { app } from './app'
import { HostBrowserWindow } from './browser-window'
import { ClipboardItem, clipboard } from './clipboard'
import { desktopCapturer } from './desktop-capturer'
import { dialog } from './dialog'
import { globalShortcut } from './global-shortcut'
import { ipcMain } from './ipc'
import { Menu } from './menu'
import { nativeImage } from './native-image'
import { nativeTheme } from './native-theme'
import { net } from './net'
import { offered } from './not-offered'
import { powerMonitor } from './power-monitor'
import { protocol } from './protocol'
import { screen } from './screen'
import { session } from './session'
import { shell } from './shell'
import { systemPreferences } from './system-preferences'
import { Tray } from './tray'

/** What `require('electron')` gives to the application. */
export const electron = offered('', {
  app,
  BrowserWindow: HostBrowserWindow,
  ClipboardItem,
  clipboard,
  desktopCapturer,
  dialog,
  globalShortcut,
  ipcMain,
  Menu,
  nativeImage,
  nativeTheme,
  net,
  powerMonitor,
  protocol,
  screen,
  session,
  shell,
  systemPreferences,
  Tray,
})
