import { nativeTheme } from './native-theme'
import { offered } from './not-offered'

type Listener = (event: string, userInfo: object, object: string) => void

const listeners = new Map<number, { event: string; listener: Listener }>()
let lastId = 0
let maySeeScreen = true

/** What macOS lets an application ask and hear. */
export const systemPreferences = offered('systemPreferences', {
  subscribeNotification(event: string, listener: Listener) {
    listeners.set(++lastId, { event, listener })
    return lastId
  },
  unsubscribeNotification(id: number) {
    listeners.delete(id)
  },
  getMediaAccessStatus: (medium: 'microphone' | 'camera' | 'screen') =>
    medium === 'screen' && !maySeeScreen ? 'denied' : 'granted',
})

/** The user lets the application see the screen, or forbids it. */
export function setScreenAccess(isGranted: boolean) {
  maySeeScreen = isGranted
}

/** The user turns the system's dark appearance on or off. */
export function setSystemDark(dark: boolean) {
  nativeTheme.systemIsDark = dark
  for (const { event, listener } of listeners.values()) {
    if (event === 'AppleInterfaceThemeChangedNotification') listener(event, {}, '')
  }
}
