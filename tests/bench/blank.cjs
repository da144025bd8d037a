// The least that an application on this host can be: one window, one word, one message.
const { app, BrowserWindow, ipcMain, protocol } = require('electron')

app.setPath('userData', process.env.APP_USER_DATA)
protocol.registerSchemesAsPrivileged([
  { scheme: 'app', privileges: { standard: true, secure: true } },
])
ipcMain.handle('echo', (_event, value) => value)

app.whenReady().then(() => {
  protocol.handle(
    'app',
    () => new Response('<!doctype html><p>blank</p>', { headers: { 'Content-Type': 'text/html' } }),
  )
  const window = new BrowserWindow({
    width: 1000,
    height: 640,
    show: false,
    webPreferences: { preload: `${__dirname}/blank-preload.cjs` },
  })
  window.once('ready-to-show', () => window.show())
  window.loadURL('app://suite/blank.html')
})
