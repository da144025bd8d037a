// The least that live captions can be: a socket in the shell, and a page that shows what it brings.
const { app, BrowserWindow, ipcMain, protocol } = require('electron')
const { WebSocket } = require('ws')

protocol.registerSchemesAsPrivileged([
  { scheme: 'app', privileges: { standard: true, secure: true } },
])

app.whenReady().then(() => {
  protocol.handle(
    'app',
    () =>
      new Response('<!doctype html><body style="background: white"><p>blank</p>', {
        headers: { 'Content-Type': 'text/html' },
      }),
  )
  const window = new BrowserWindow({
    width: 720,
    height: 140,
    frame: false,
    transparent: true,
    alwaysOnTop: true,
    webPreferences: { preload: `${__dirname}/captions-preload.cjs`, backgroundThrottling: false },
  })
  window.loadURL('app://suite/captions.html')

  ipcMain.on('listen', (_event, address) => {
    new WebSocket(address).on('message', data => {
      const header = JSON.parse(data.subarray(4, 4 + data.readUInt32BE(0)).toString())
      if (header.r) window.webContents.send('caption', header.r)
    })
  })
})
