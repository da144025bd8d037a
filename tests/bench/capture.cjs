// The least that a capture of the screen can be: a key, a picture, a window that shows it.
const {
  app,
  BrowserWindow,
  desktopCapturer,
  globalShortcut,
  protocol,
  screen,
} = require('electron')

protocol.registerSchemesAsPrivileged([
  { scheme: 'app', privileges: { standard: true, secure: true } },
])
let picture

async function capture() {
  const { bounds, size } = screen.getPrimaryDisplay()
  const [source] = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize: size })
  picture = source.thumbnail.toPNG()
  new BrowserWindow({ ...bounds, frame: false }).loadURL('app://suite/capture.html')
}

app.whenReady().then(() => {
  protocol.handle('app', ({ url }) => {
    if (url.endsWith('.png')) return new Response(picture)
    const page = '<!doctype html><style>* { margin: 0 }</style><img src="screen.png">'
    return new Response(page, { headers: { 'Content-Type': 'text/html' } })
  })
  globalShortcut.register('Control+Alt+S', capture)
  // Something to look at, and a window that keeps the application alive.
  new BrowserWindow({ width: 1000, height: 640 }).loadURL('app://suite/blank.html')
})
