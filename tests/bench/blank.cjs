// The least that an application on this host can be: one window, one word, one message.
const { app, BrowserWindow, ipcMain, protocol } = require('electron')

// Set before the application is ready, so that the files of this run go where the environment
// says.
app.setPath('userData', process.env.APP_USER_DATA)
// Electron takes this only before it is ready; a standard scheme has a host, here `suite`, and
// resolves relative addresses.
protocol.registerSchemesAsPrivileged([
  { scheme: 'app', privileges: { standard: true, secure: true } },
])
ipcMain.handle('echo', (_event, value) => value)

app.whenReady().then(() => {
  protocol.handle(
    'app',
    () =>
      new Response('<!doctype html><p>blank</p>', {
        headers: { 'Content-Type': 'text/html' },
      }),
  )
  const window = new BrowserWindow({
    width: 1000,
    height: 640,
    show: false,
    webPreferences: { preload: `${__dirname}/blank-preload.cjs` },
  })
  window.once('ready-to-show', () => window.show())
  window.loadURL('app://suite/blank.html')

  // Made by the first `show` and kept from then on: `hide` only hides it, so later ones skip
  // creating and loading.
  let popup
  ipcMain.on('show', () => {
    if (popup) present(popup)
    else popup = createPopup()
    window.minimize()
  })
  ipcMain.on('hide', () => {
    popup.hide()
    window.restore()
    window.focus()
  })
})

function createPopup() {
  const popup = new BrowserWindow({
    x: 1000,
    y: 36,
    width: 520,
    height: 192,
    frame: false,
    transparent: true,
    resizable: false,
    alwaysOnTop: true,
    show: false,
    webPreferences: { preload: `${__dirname}/blank-preload.cjs`, backgroundThrottling: false },
  })
  // Only the first showing waits for the page to be drawn; later ones call `present` directly.
  popup.once('ready-to-show', () => present(popup))
  popup.loadURL('app://suite/popup.html')
  return popup
}

function present(popup) {
  popup.show()
  popup.focus()
}
