const { contextBridge, ipcRenderer } = require('electron')

contextBridge.exposeInMainWorld('echo', value => ipcRenderer.invoke('echo', value))
contextBridge.exposeInMainWorld('popup', isWanted => ipcRenderer.send('popup', isWanted))
