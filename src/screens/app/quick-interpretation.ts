import { useAuthDialog } from '../foundation/auth-dialog'
import { desktopBridge } from '../foundation/bridge'
import { useI18nMessageGlobal } from '../foundation/locales'
import { isSignedIn } from '../foundation/signed-in'
import { toast } from '../foundation/toast'
import { useUserStore } from '../foundation/user-store'
import { useFeatures } from './features'
import { router } from './routes'

const PATH = '/simultaneous-interpretation'

/** Starts an interpretation from anywhere, after the login when nobody is signed in. */
export async function handleQuickSimultaneousRequest() {
  // Just after the start the interpretation isn't there yet to be told.
  const [signedIn] = await Promise.all([isSignedIn(), useFeatures().load()])
  if (signedIn) return startQuickSimultaneous()
  desktopBridge?.app.focusMainWindow()
  useAuthDialog().open({ onLoginSuccess: startQuickSimultaneous })
}

async function startQuickSimultaneous() {
  if (useUserStore().isEnterpriseAccount) {
    const { globalLocaleMsg } = useI18nMessageGlobal()
    desktopBridge?.app.focusMainWindow()
    toast.warning(globalLocaleMsg('simultaneousInterpretation.enterpriseDisabled'))
    return
  }
  await router.push(PATH)
  // Whoever has gone elsewhere meanwhile would be listened to when the page opens some day.
  if (router.currentRoute.value.path === PATH) useFeatures().requestAutoStart()
}
