// The application with a second window of the same origin, for what passes between windows.
const { join } = require('node:path')
const { app, BrowserWindow } = require('electron')
require('../dist/shell/main.cjs')

app.whenReady().then(() => {
  const preload = join(__dirname, '../dist/shell/preload.cjs')
  const window = new BrowserWindow({ webPreferences: { preload } })
  void window.loadURL('app://suite/floating-ball.html')
})
