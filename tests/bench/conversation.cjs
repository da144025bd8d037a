// The least that can play translated speech: a socket in the shell, and the earbuds' own package.
const { app, BrowserWindow, protocol } = require('electron')
const { WebSocket } = require('ws')
const { getBluetoothManager } = require('../../dist/stand-ins/@zentriq/headset-sdk.cjs')

protocol.registerSchemesAsPrivileged([
  { scheme: 'app', privileges: { standard: true, secure: true } },
])

// The player is started before the socket opens, so the connection also tells the other side that
// speech can be played.
app.whenReady().then(async () => {
  const html = { headers: { 'Content-Type': 'text/html' } }
  protocol.handle('app', () => new Response('<!doctype html><p>blank</p>', html))
  const window = new BrowserWindow({ width: 300, height: 200 })
  window.loadURL('app://suite/conversation.html')

  const headset = getBluetoothManager()
  await headset.initialize()
  await headset.connect()
  const stream = { sessionId: 'bare', audioType: 'nearEnd' }
  await headset.player.start(stream)
  new WebSocket(process.env.SPEECH_ADDRESS).on('message', message => {
    // A frame is the header's length in four bytes, the header, then the sound. The header
    // `{"t":"tts"}` has 11 bytes, so its sound begins at byte 15.
    const data = message.subarray(4 + message.readUInt32BE(0))
    headset.player.feed({ ...stream, data })
  })
})
