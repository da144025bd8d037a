/**
 * Gives the page an echo that awaits its reply, and two one-way messages.
 */
const { contextBridge, ipcRenderer } = require('electron')

contextBridge.exposeInMainWorld('echo', value => ipcRenderer.invoke('echo', value))
contextBridge.exposeInMainWorld('popup', {
  show: () => ipcRenderer.send('show'),
  hide: () => ipcRenderer.send('hide'),
})
