import { nextTick, onScopeDispose, watch } from 'vue'
import type {
  DesktopBridge,
  LangSelectionSnapshot,
  TranRecordSnapshot,
} from '@/shell/bridge/contract'
import { useUserStore } from '../../foundation/user-store'
import { useLangSelectionStore } from '../services/lang-selection-store'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'

type Shell = DesktopBridge['textTranslate']

/** Gives the popup this window's login, as soon as it is known and whenever it changes. */
export function bindUserStoreToTranslateWindow(shell: Shell) {
  const user = useUserStore()
  watch(
    () => {
      const { isInitialized, isRestoring, isLoggedIn: isLogin, owner, userInfo, session } = user
      const isKnown = isInitialized && !isRestoring && (!isLogin || user.account !== '')
      return isKnown && { isLogin, owner, userInfo, session, enterprise: user.workspace }
    },
    login => {
      if (login) shell.updateUser(JSON.parse(JSON.stringify(login)))
    },
    { immediate: true, deep: true },
  )
}

/** Shows in this window what is translated in the popup. Nothing goes back there. */
export function bindMainWindowStoreSync(shell: Shell) {
  const content = useTextContentStore()
  const languages = useLangSelectionStore()
  const records = useTextTranRecordStore()

  function mirrorLanguages(selection: LangSelectionSnapshot) {
    // Where the target turns out to be the text's own language, the popup replaces it and goes on by itself.
    const release =
      selection.autoDetectedSrcLang === languages.targetLang && content.holdRestoring()
    languages.$patch(selection)
    if (release) void nextTick(release)
  }

  /** The popup's list as it last came, in which this window's own changes since are missing. */
  let lastList: string | undefined
  void shell.getTranRecord().then(last => {
    lastList ??= last ? JSON.stringify(last.recordList) : undefined
  })

  function mirrorRecords({ currentRecordId, recordList, syncCount }: TranRecordSnapshot) {
    const list = JSON.stringify(recordList)
    if (list !== lastList) records.recordList = recordList
    lastList = list
    records.syncCount = syncCount
    // The record belongs to the popup's text, and that may no longer be the one shown here.
    if (content.isMirror()) records.currentRecordId = currentRecordId
  }

  onScopeDispose(shell.onLangSelectionChange(mirrorLanguages))
  onScopeDispose(shell.onTextContentChange(content.mirror))
  onScopeDispose(shell.onTranRecordChange(mirrorRecords))
}
