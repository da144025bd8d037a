import { desktopBridge } from '../foundation/bridge'

/**
 * Makes `window.open` fit the application: a path of ours is navigated to, every other address goes
 * to the system's browser, or opens as usual where the page runs in one.
 */
export function setupDesktopCompat() {
  const openInBrowser = window.open.bind(window)

  window.open = (url, target, features) => {
    const address = String(url ?? '')
    if (!address) return null
    if (/^[/#]/.test(address)) {
      location.hash = address.replace(/^#/, '')
      return null
    }
    if (!desktopBridge) return openInBrowser(address, target, features)
    desktopBridge.shell.openExternal(address)
    return null
  }
}
