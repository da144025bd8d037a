import { useUserStore } from '../foundation/user-store'

/** Whether somebody is signed in; waits for a login that is still being restored. */
export async function isSignedIn() {
  const user = useUserStore()
  if (!user.isInitialized) await user.initState()
  return user.isLoggedIn
}
