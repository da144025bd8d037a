import { isMac } from '../foundation/locales'

/** The keys that load the client anew, as texts name them. */
export const refreshShortcut = () => (isMac() ? 'Command+R' : 'Ctrl+R')
