/**
 * What a window keeps belongs to a user, who may be followed by another one at any moment, also
 * without a sign-out between them: `isLoggedIn` doesn't tell. So each store that keeps something
 * names here how it is forgotten.
 */
import { watch } from 'vue'
import { useUserStore } from './user-store'

/**
 * For what the user makes here: texts, files, choices. `forget` runs when the user signs out or
 * another one signs in; an expired login leaves everything in place for its user's return, and what
 * was made while nobody was signed in goes along with the sign-in.
 */
export function forgetWithUser(forget: () => void) {
  const user = useUserStore()
  return watch(
    () => user.owner,
    (_, former) => {
      if (former) forget()
    },
  )
}

/**
 * For what the service lists for an account, of which a user may have two. `clear` runs when the
 * former account is left, `load` after each change, also when nobody is signed in any more.
 */
export function followAccount({
  clear,
  load,
}: {
  clear: (former: string) => void
  load: () => void
}) {
  const user = useUserStore()
  return watch(
    () => user.account,
    (_, former) => {
      if (former) clear(former)
      load()
    },
  )
}

/**
 * For work that ends late: gives the function that tells whether its result still has the same owner.
 * A request that ends too late for its user fails by itself, and needs none of this.
 */
export function holdOwner() {
  const user = useUserStore()
  const { owner } = user
  return () => !owner || user.owner === owner
}

/**
 * The stricter form, for replies that only the login which asked for them may have: it ends when it
 * expires, also for a user who signs in again.
 */
export function holdLogin() {
  const user = useUserStore()
  const { isLoggedIn, session } = user
  return () => user.isLoggedIn === isLoggedIn && (!isLoggedIn || user.session === session)
}
