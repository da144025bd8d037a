import type { LangSelectionSnapshot, UserSnapshot } from '@/shell/bridge/contract'
import { useDesktopBridge } from '../../foundation/bridge'
import { bindCrossWindowSync } from '../../foundation/cross-window-sync'
import { useUserStore } from '../../foundation/user-store'
import { useLangSelectionStore } from '../services/lang-selection-store'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'

function followUser(login: UserSnapshot | null) {
  if (!login) return
  const user = useUserStore()
  const { isLogin: isLoggedIn, enterprise, ...account } = login
  Object.assign(user, { isLoggedIn, ...account })
  user.followWorkspace(enterprise)
}

/**
 * The popup's side of the shared state: the main window follows what is translated here, and the
 * popup follows the main window's login. Gives the function that ends it.
 */
export function setupStoreSync() {
  const { textTranslate: shell } = useDesktopBridge()

  const bindings = [
    shell.onUserChange(followUser),
    bindCrossWindowSync<LangSelectionSnapshot>({
      state: useLangSelectionStore().$state,
      push: shell.updateLangSelection,
      subscribe: shell.onLangSelectionChange,
      pull: shell.getLangSelection,
      hasEcho: true,
    }),
    bindCrossWindowSync({
      state: useTextContentStore().$state,
      push: shell.updateTextContent,
      subscribe: shell.onTextContentChange,
      pull: async () => {
        const last = await shell.getTextContent()
        // What a page before this one was translating is translated again.
        return last && { ...last, isTranslating: false }
      },
      hasEcho: true,
    }),
    bindCrossWindowSync({
      state: useTextTranRecordStore().$state,
      push: shell.updateTranRecord,
      subscribe: shell.onTranRecordChange,
      pull: shell.getTranRecord,
      hasEcho: true,
    }),
  ]

  void shell.getUser().then(followUser)

  return () => {
    for (const unbind of bindings) unbind()
  }
}
