// A small application that does what its test tells it, and logs what happens to it.
const { join } = require('node:path')
/**
 * The whole module is kept as well, since functions sent by a test get an object that inherits
 * from it.
 */
const electron = require('electron')
const { app, BrowserWindow, ipcMain, protocol } = electron

const log = (...words) => console.log(...words)

// Comes before the lock is requested, because the lock belongs to the user data folder:
// applications with different folders run side by side, while a second one on the same folder has
// to quit.
app.setPath('userData', process.env.APP_USER_DATA)
// Electron accepts this only before the application is ready, so it can't move into start.
protocol.registerSchemesAsPrivileged([
  { scheme: 'app', privileges: { standard: true, secure: true } },
])
if (!app.requestSingleInstanceLock()) app.quit()
else app.whenReady().then(start)

app.on('second-instance', (_event, argv) => log('second-instance', argv.at(-1)))
app.on('window-all-closed', () => log('window-all-closed'))
app.on('before-quit', () => log('before-quit'))
app.on('will-quit', () => log('will-quit'))
app.on('quit', () => log('quit'))

/**
 * Callers may override the size and add web preferences, but the preload script and the name
 * argument are written last and win. The name also picks the page's path and begins the log lines
 * of this window.
 */
function open(name, options = {}) {
  const window = new BrowserWindow({
    width: 500,
    height: 300,
    ...options,
    webPreferences: {
      ...options.webPreferences,
      preload: join(__dirname, 'preload.cjs'),
      additionalArguments: [`--name=${name}`],
    },
  })
  for (const event of ['close', 'closed', 'focus', 'blur', 'minimize', 'restore', 'maximize']) {
    window.on(event, () => log(name, event))
  }
  window.webContents.on('render-process-gone', (_event, { reason }) => log(name, reason))
  window.webContents.on('did-finish-load', () => log(name, 'loaded'))
  // Refuses the navigation and logs where it would have led, so the page stays where it is.
  window.webContents.on('will-navigate', event => {
    event.preventDefault()
    log(name, 'will-navigate', event.url)
  })
  window.webContents.setWindowOpenHandler(({ url }) => {
    log(name, 'opens', url)
    return { action: 'deny' }
  })
  void window.loadURL(`app://suite/${name}.html#/start`)
  return window
}

/**
 * The handler must be in place before the first window opens, as that window loads its page
 * through it. Any path gets the same page, with the path as its title.
 */
function start() {
  protocol.handle('app', ({ url }) => {
    const name = new URL(url).pathname
    return new Response(
      `<!doctype html><title>${name}</title>
      <div id="bar" style="-webkit-app-region: drag; height: 40px">
        <button style="-webkit-app-region: no-drag">x</button>
      </div>
      <a id="web" href="https://example.com/">web</a>
      <a id="new" href="https://example.com/new" target="_blank">new</a>
      <a id="mail" href="mailto:someone@example.com">mail</a>`,
      { headers: { 'content-type': 'text/html' } },
    )
  })
  // Runs a function of the test here, as Electron's own test driver does.
  ipcMain.handle('run', (event, code, argument) => {
    const window = BrowserWindow.fromWebContents(event.sender)
    // Inherits from Electron rather than copying it, so its parts are looked up when a test uses
    // them, and the three additions don't change the module itself.
    const main = Object.assign(Object.create(electron), { window, log, open })
    // The function is built anew from its text, so it sees globals and its two arguments, but no
    // variables of this file or of the test.
    return new Function(`return (${code})(...arguments)`)(main, argument)
  })
  open('main')
}
