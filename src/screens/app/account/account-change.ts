import { holdLogin } from '../../foundation/belongings'
import { useRunning } from '../../foundation/running'
import { useUserStore } from '../../foundation/user-store'
import { stopLiveTasks } from '../features'

/** Leaves time to tell the shell of the new account before the page starts again under it. */
const RELOAD_DELAY = 200

/** Signing out and switching the account; live work under the old one ends first. */
export function useAccountChange() {
  const user = useUserStore()
  const { run, isRunning: isChanging } = useRunning()

  const signOut = () =>
    run(async () => {
      const isSameLogin = holdLogin()
      await stopLiveTasks('logout')
      // The service may have ended the login meanwhile: its user still wants nothing left here.
      if (isSameLogin() || !user.isLoggedIn) user.logout()
    })

  const switchAccount = () =>
    run(async () => {
      const isSameLogin = holdLogin()
      await stopLiveTasks('logout')
      if (!isSameLogin()) return
      user.switchAccountType()
      setTimeout(() => location.reload(), RELOAD_DELAY)
    })

  return { isChanging, signOut, switchAccount }
}
