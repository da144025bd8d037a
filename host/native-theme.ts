/*
 * Works out whether windows are dark from the application's wish and the system's setting, and on
 * a change tells the open windows first, then the listeners of 'updated'. Windows created later
 * get the current answer from the 'created' listener.
 */
import type { NativeTheme } from 'electron'
import { emitterOf } from './not-offered'
import { windowEvents, windows } from './window-list'

/** The appearance that the application asks for, or else the system's own. */
class HostNativeTheme extends emitterOf('nativeTheme') {
  #source: NativeTheme['themeSource'] = 'system'
  #systemIsDark = false

  set systemIsDark(dark: boolean) {
    this.#systemIsDark = dark
    this.#apply()
  }

  get themeSource() {
    return this.#source
  }

  set themeSource(source) {
    // Setting the same value again is silent, so an 'updated' listener may do it without
    // recursing.
    if (source === this.#source) return
    this.#source = source
    this.#apply()
  }

  get shouldUseDarkColors() {
    return this.#source === 'system' ? this.#systemIsDark : this.#source === 'dark'
  }

  #apply() {
    for (const window of windows) window.webContents.setDark(this.shouldUseDarkColors)
    this.emit('updated')
  }
}

export const nativeTheme = new HostNativeTheme()

windowEvents.on('created', window => window.webContents.setDark(nativeTheme.shouldUseDarkColors))
