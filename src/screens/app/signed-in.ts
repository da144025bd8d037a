import { useUserStore } from '../foundation/user-store'

/** Whether somebody is signed in; waits for a stored login that is still being checked. */
export async function isSignedIn() {
  const user = useUserStore()
  await user.whenRestored()
  return user.isLoggedIn
}
