import type { NativeTheme } from 'electron'
import { emitterOf } from './not-offered'
import { windowEvents, windows } from './window-list'

/** The appearance that the application asks for; the layer takes the system's own to be light. */
class HostNativeTheme extends emitterOf('nativeTheme') {
  #source: NativeTheme['themeSource'] = 'system'

  get themeSource() {
    return this.#source
  }

  set themeSource(source) {
    if (source === this.#source) return
    this.#source = source
    for (const window of windows) window.webContents.setColorScheme(source)
    this.emit('updated')
  }

  get shouldUseDarkColors() {
    return this.#source === 'dark'
  }
}

export const nativeTheme = new HostNativeTheme()

windowEvents.on('created', window => window.webContents.setColorScheme(nativeTheme.themeSource))
