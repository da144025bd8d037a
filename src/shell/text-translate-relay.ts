/** Passes the text translation's state between the popup and the main window, and keeps the last of it. */
import type { BrowserWindow } from 'electron'
import type {
  LangSelectionSnapshot,
  TextContentSnapshot,
  TranRecordSnapshot,
  UserSnapshot,
} from './bridge/contract'
import { broadcast } from './windows'

interface Snapshots {
  langSelection: LangSelectionSnapshot
  textContent: TextContentSnapshot
  tranRecord: TranRecordSnapshot
  user: UserSnapshot
}

const changes = {
  langSelection: 'textTranslate.onLangSelectionChange',
  textContent: 'textTranslate.onTextContentChange',
  tranRecord: 'textTranslate.onTranRecordChange',
  user: 'textTranslate.onUserChange',
} as const

/** The bridge's operations for the shared state; the window that sends a change hears it as well. */
export function relayTranslation(windows: () => (BrowserWindow | undefined)[]) {
  const cachedStores: Partial<Snapshots> = {}

  const get =
    <Slot extends keyof Snapshots>(slot: Slot) =>
    (): Snapshots[Slot] | null =>
      cachedStores[slot] ?? null

  function update<Slot extends keyof Snapshots>(slot: Slot, snapshot: Snapshots[Slot]) {
    cachedStores[slot] = snapshot
    broadcast(changes[slot], snapshot as never, undefined, windows())
  }

  return {
    getLangSelection: get('langSelection'),
    getTextContent: get('textContent'),
    getTranRecord: get('tranRecord'),
    getUser: get('user'),
    updateLangSelection: (selection: LangSelectionSnapshot) => update('langSelection', selection),
    updateTextContent: ({
      translateModel,
      srcText,
      targetText,
      isTranslating,
    }: TextContentSnapshot) =>
      update('textContent', { translateModel, srcText, targetText, isTranslating }),
    updateTranRecord: (records: TranRecordSnapshot) => update('tranRecord', records),
    updateUser({ isLogin, owner, userInfo, session, enterprise }: UserSnapshot) {
      const former = cachedStores.user?.owner
      // Windows forget by themselves; one that opens later must not find another user's texts here.
      if (former && former !== owner) {
        delete cachedStores.textContent
        delete cachedStores.tranRecord
      }
      update('user', { isLogin, owner, userInfo, session, enterprise })
    },
  }
}
