import { ref } from 'vue'
import { holdLogin } from '../../foundation/same-login'
import { useUserStore } from '../../foundation/user-store'
import { stopLiveTasks } from '../features'

/** Leaves time to tell the shell of the new account before the page starts again under it. */
const RELOAD_DELAY = 200

/** Signing out and switching the account; live work under the old one ends first. */
export function useAccountChange() {
  const user = useUserStore()
  const isChanging = ref(false)

  /** Answers whether the login is still the one that was to change. */
  async function endLiveWork() {
    const isSameLogin = holdLogin()
    isChanging.value = true
    await stopLiveTasks('logout')
    isChanging.value = false
    return isSameLogin()
  }

  async function signOut() {
    if (await endLiveWork()) user.logout()
  }

  async function switchAccount() {
    if (!(await endLiveWork())) return
    user.switchAccountType()
    setTimeout(() => location.reload(), RELOAD_DELAY)
  }

  return { isChanging, signOut, switchAccount }
}
