import { isMac, useI18nMessageGlobal } from '../foundation/locales'

/** The keys that load the client anew, as texts name them. */
export const reconnectShortcut = () => (isMac() ? 'Command+R' : 'Ctrl+R')

/** The texts of AI interpretation. */
export const text = (key: string) =>
  useI18nMessageGlobal().globalLocaleMsg(`aiSimultaneousInterpretation.${key}`, {
    shortcut: reconnectShortcut(),
  })
