import { isMac, useI18nMessageGlobal } from '../foundation/locales'

/** The keys that load the client anew, as texts name them. */
export const refreshShortcut = () => (isMac() ? 'Command+R' : 'Ctrl+R')

/** The texts of AI interpretation. */
export const text = (key: string) =>
  useI18nMessageGlobal().globalLocaleMsg(`aiSimultaneousInterpretation.${key}`, {
    shortcut: refreshShortcut(),
  })
