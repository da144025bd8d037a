const { contextBridge, ipcRenderer } = require('electron')

contextBridge.exposeInMainWorld('host', {
  process: { platform: process.platform, argv: process.argv },
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  send: (channel, ...args) => ipcRenderer.send(channel, ...args),
  on: (channel, listener) => {
    ipcRenderer.on(channel, (_event, ...args) => listener(...args))
  },
})
