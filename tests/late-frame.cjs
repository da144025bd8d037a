// The application with a main window that is drawn late: not before another one has opened.
const { BrowserWindow } = require('electron')
const { emit } = BrowserWindow.prototype

BrowserWindow.prototype.emit = function (event, ...details) {
  if (event !== 'ready-to-show' || BrowserWindow.getAllWindows().length > 1) {
    return emit.call(this, event, ...details)
  }
  setTimeout(() => this.emit(event, ...details), 20)
  return true
}

require('../dist/shell/main.cjs')
