/** The quick actions as the tray's menu and the floating ball's panel both offer them. */
import type zhCN from '@/assets/locales/zh-cn/common'
import type { FloatingBallMenuState, ShortcutAction } from '@/shell/bridge/contract'

export type QuickAccessText = keyof typeof zhCN.message.quickAccess

export type QuickIcon =
  | 'text-translate'
  | 'screenshot'
  | 'simultaneous'
  | 'pause'
  | 'start'
  | 'stop'
  | 'ta-zu'
  | 'document'

/** Opens the popup for texts, runs an action or shows a page of the main window. */
export type QuickChoice = 'translateText' | { action: ShortcutAction } | { path: string }

export interface QuickEntry {
  text: QuickAccessText
  icon: QuickIcon
  choice: QuickChoice
  /** The key combination that does the same. */
  accelerator?: string
}

/** In two groups, with a line between them. Enterprise accounts have no interpretation. */
export function quickEntries(state: FloatingBallMenuState): [QuickEntry[], QuickEntry[]] {
  const { shortcuts, simultaneousStatus: status, isEnterpriseAccount } = state
  const act = (text: QuickAccessText, icon: QuickIcon, action: ShortcutAction): QuickEntry => ({
    text,
    icon,
    choice: { action },
    accelerator: shortcuts[action],
  })
  const stop = act('stopSimultaneous', 'stop', 'stopSi')

  function interpretation() {
    if (status === 'idle') return [act('quickSimultaneous', 'simultaneous', 'openSi')]
    if (status === 'running') return [act('pauseSimultaneous', 'pause', 'pauseSi'), stop]
    return [act('resumeSimultaneous', 'start', 'pauseSi'), stop]
  }
  const tazu: QuickEntry = { text: 'tazu', icon: 'ta-zu', choice: { path: '/ta-zu' } }

  return [
    [{ text: 'inputText', icon: 'text-translate', choice: 'translateText' }],
    [
      act('screenshotTranslate', 'screenshot', 'screenshotTranslate'),
      ...(isEnterpriseAccount ? [] : [...interpretation(), tazu]),
      { text: 'documentTranslate', icon: 'document', choice: { path: '/doc-translate' } },
    ],
  ]
}
