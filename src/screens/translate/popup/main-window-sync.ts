import { nextTick, onScopeDispose, watch } from 'vue'
import type {
  DesktopBridge,
  LangSelectionSnapshot,
  TextContentSnapshot,
  TranRecordSnapshot,
} from '@/shell/bridge/contract'
import { useUserStore } from '../../foundation/user-store'
import { AUTO_LANG } from '../services/lang-config-store'
import { ENGLISH, useLangSelectionStore } from '../services/lang-selection-store'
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

  /** The popup's languages, with which it begins until it tells others. */
  let selection: LangSelectionSnapshot = {
    srcLang: AUTO_LANG,
    targetLang: ENGLISH,
    autoDetectedSrcLang: '',
    unAutoDetectedSrcLang: '',
  }
  void shell.getLangSelection().then(last => {
    selection = last ?? selection
  })

  /** Puts the popup's languages in place without a translation of this window's own. */
  function followLanguages() {
    const release = content.holdRestoring()
    languages.$patch(selection)
    void nextTick(release)
  }

  function mirrorLanguages(next: LangSelectionSnapshot) {
    const isChosen = hasOtherChoice(selection, next)
    selection = next
    if (isChosen) languages.$patch(next)
    else if (content.isMirror()) followLanguages()
  }

  function mirrorText(text: TextContentSnapshot) {
    if (content.mirror(text)) followLanguages()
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
  onScopeDispose(shell.onTextContentChange(mirrorText))
  onScopeDispose(shell.onTranRecordChange(mirrorRecords))
}

/** A target that turned out to be the text's own language is replaced by itself: nobody chose that. */
function hasOtherChoice(before: LangSelectionSnapshot, now: LangSelectionSnapshot) {
  if (now.srcLang !== before.srcLang) return true
  return now.targetLang !== before.targetLang && now.autoDetectedSrcLang !== before.targetLang
}
