import { useUserStore } from './user-store'

/**
 * For work that waits for the service: gives the function that tells whether the login is still the
 * one with which the work began.
 */
export function holdLogin() {
  const user = useUserStore()
  const { isLoggedIn, session } = user
  return () => user.isLoggedIn === isLoggedIn && (!isLoggedIn || user.session === session)
}
