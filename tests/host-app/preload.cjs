/**
 * Gives the page a small bridge to the main process, and leaves samples in the page's own world by
 * which a test can tell copies from shared objects.
 */
const { contextBridge, ipcRenderer } = require('electron')

contextBridge.exposeInMainWorld('host', {
  process: { platform: process.platform, argv: process.argv },
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  send: (channel, ...args) => ipcRenderer.send(channel, ...args),
  on: (channel, listener) => {
    ipcRenderer.on(channel, (_event, ...args) => listener(...args))
  },
})

const outside = 'of the preload script'
const record = { bytes: new Uint8Array([1, 2]), since: new Date(5), list: [1] }
contextBridge.executeInMainWorld({
  func: (given, name, list) => {
    const attempt = () => {
      try {
        return name(() => outside)
      } catch (error) {
        return String(error)
      }
    }
    globalThis.mainWorld = { given, free: attempt(), list }
  },
  args: [record, call => call(), record.list],
})
// Changed after the handover on purpose: a page that shared these objects would see 9 and 2.
record.bytes[0] = 9
record.list.push(2)
