import { ref } from 'vue'
import { useUserStore } from '../../foundation/user-store'
import { stopLiveTasks } from '../features'

/** Leaves time to tell the shell of the new account before the page starts again under it. */
const RELOAD_DELAY = 200

/** Signing out and switching the account; live work under the old one ends first. */
export function useAccountChange() {
  const user = useUserStore()
  const isChanging = ref(false)

  async function endLiveWork() {
    isChanging.value = true
    await stopLiveTasks('logout')
    isChanging.value = false
  }

  async function signOut() {
    await endLiveWork()
    user.logout()
  }

  async function switchAccount() {
    await endLiveWork()
    if (!user.isLoggedIn) return
    user.switchAccountType()
    setTimeout(() => location.reload(), RELOAD_DELAY)
  }

  return { isChanging, signOut, switchAccount }
}
