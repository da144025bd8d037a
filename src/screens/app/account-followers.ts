import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import { bindCollectorUser, unbindCollectorUser } from '../foundation/analytics'
import { desktopBridge } from '../foundation/bridge'
import { useI18nMessageGlobal } from '../foundation/locales'
import { storedLogin } from '../foundation/login/stored-login'
import { storageKeys } from '../foundation/storage-keys'
import { toast } from '../foundation/toast'
import { useUserStore } from '../foundation/user-store'
import { stopLiveTasks } from './features'
import { refusedToEnterprises } from './guard'
import { HOME, router, whiteList } from './routes'
import { useTakeoverDialog } from './takeover'

/** Keeps what depends on the account outside of the pages in step with it. */
export function keepInStepWithAccount() {
  const user = useUserStore()

  // Another window has found out that the service no longer knows the login.
  useEventListener('storage', ({ key }) => {
    if (key === storageKeys.session && user.isLoggedIn && !storedLogin.session) user.expire()
  })
  // Told here alone, whichever service has found it out.
  watch(
    () => user.hasExpired,
    hasExpired => {
      if (hasExpired)
        toast.error(useI18nMessageGlobal().globalLocaleMsg('auth.inValidateLoginWarn'))
    },
  )
  // A page may have been on its way here when the login ran out.
  watch(
    () => user.hasExpired && !whiteList.includes(router.currentRoute.value.path),
    isRefused => {
      if (isRefused) void router.push(HOME)
    },
  )

  // What was lost is told until it is closed, but not to the next user.
  watch(
    () => user.owner,
    owner => {
      if (owner) toast.clear()
    },
    { flush: 'sync' },
  )

  watch(
    () => user.isLoggedIn && user.userInfo?.userid,
    (userid, former) => {
      if (!userid || former) {
        unbindCollectorUser()
        // Whoever signs out has ended the live work before; an expired session has not.
        void stopLiveTasks('fatalError')
        useTakeoverDialog().answer(false)
      }
      if (former) {
        desktopBridge?.si.closeFloating()
        desktopBridge?.screenshot.close()
        desktopBridge?.pin.menu.close()
      }
      if (userid && user.userInfo) bindCollectorUser(userid, user.userInfo)
    },
    { immediate: true },
  )

  watch(
    () => user.isEnterpriseAccount,
    isEnterprise => {
      desktopBridge?.tray.setEnterpriseAccount(isEnterprise)
      const { path } = router.currentRoute.value
      if (isEnterprise && path in refusedToEnterprises) void router.replace(HOME)
    },
    { immediate: true },
  )
}
