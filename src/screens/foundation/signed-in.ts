import { useUserStore } from './user-store'

const LONGEST_CHECK = 5_000

/**
 * Whether somebody is signed in, for a click that needs it. Waits for a stored login that is being
 * checked, but not for a service that is silent: the login dialog closes by itself, and what was
 * clicked goes on, when the login turns out to be good after all.
 */
export async function isSignedIn() {
  const user = useUserStore()
  await user.whenRestored(LONGEST_CHECK)
  return user.isLoggedIn
}
