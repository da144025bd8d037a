import { app } from './app'
import { HostBrowserWindow } from './browser-window'
import { ClipboardItem, clipboard } from './clipboard'
import { ipcMain } from './ipc'
import { nativeTheme } from './native-theme'
import { net } from './net'
import { offered } from './not-offered'
import { powerMonitor } from './power-monitor'
import { protocol } from './protocol'
import { screen } from './screen'
import { session } from './session'
import { shell } from './shell'
import { webContents } from './web-contents'

/** What `require('electron')` gives to the application. */
export const electron = offered('', {
  app,
  BrowserWindow: HostBrowserWindow,
  ClipboardItem,
  clipboard,
  ipcMain,
  nativeTheme,
  net,
  powerMonitor,
  protocol,
  screen,
  session,
  shell,
  webContents,
})
