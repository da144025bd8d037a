import type { RouteLocationNormalized, Router } from 'vue-router'
import { useI18nMessageGlobal } from '../foundation/locales'
import { toast } from '../foundation/toast'
import { useUserStore } from '../foundation/user-store'
import { HOME, whiteList } from './routes'

type UserStore = Pick<
  ReturnType<typeof useUserStore>,
  'isInitialized' | 'isLoggedIn' | 'isEnterpriseAccount' | 'initState' | 'whenRestored'
>

/** Pages that enterprise accounts may not use, and what tells them so. */
export const refusedToEnterprises: Readonly<Record<string, string>> = {
  '/simultaneous-interpretation': 'simultaneousInterpretation.enterpriseDisabled',
  '/ta-zu': 'tazu.enterpriseDisabled',
  '/smart-hardware': 'userCenter.deviceManage.enterpriseDisabled',
}

const { globalLocaleMsg } = useI18nMessageGlobal()

/** Lets a navigation pass (true), sends it elsewhere (a path) or cancels it (false). */
export async function handleGuard(
  to: Pick<RouteLocationNormalized, 'path' | 'meta'>,
  user: UserStore,
) {
  if (!(to.meta.requiresAuth ?? to.meta.nav?.needLogin)) return true
  try {
    if (!user.isInitialized) await user.initState()
    // An enterprise that is known only later is led out of a page that is open to all others.
    if (!whiteList.includes(to.path)) await user.whenRestored()
    const refusal = refusalOf(to.path, user)
    if (!refusal) return true
    toast.warning(globalLocaleMsg(refusal))
    return HOME
  } catch (error) {
    console.error('The navigation could not be decided:', error)
    toast.error(globalLocaleMsg('common.systemErrorWarn'))
    return false
  }
}

function refusalOf(path: string, { isLoggedIn, isEnterpriseAccount }: UserStore) {
  if (!isLoggedIn && !whiteList.includes(path)) return 'auth.loginFirst'
  return isEnterpriseAccount ? refusedToEnterprises[path] : undefined
}

export function setupPermissionGuard(router: Router) {
  router.beforeEach(to => handleGuard(to, useUserStore()))
  router.onError(error => {
    console.error('路由错误:', error)
    toast.error(globalLocaleMsg('common.pageLoadedFailedWarn'))
  })
}
