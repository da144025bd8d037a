/**
 * Lets the page name a socket's address, and hands it captions' text alone.
 */
const { contextBridge, ipcRenderer } = require('electron')

contextBridge.exposeInMainWorld('captions', {
  listen: address => ipcRenderer.send('listen', address),
  onCaption: listener => ipcRenderer.on('caption', (_event, text) => listener(text)),
})
