import { holdLogin } from '../../foundation/belongings'
import { isDesktopApp } from '../../foundation/bridge'
import { useClickGuard } from '../../foundation/click-guard'
import { type ApiReply, dataOf, request } from '../../foundation/request'
import { useUserStore } from '../../foundation/user-store'

const PLACEHOLDER = 'LOGIN_TOKEN'

/** Each click would open another tab of the browser. */
const guard = useClickGuard()

/**
 * Opens a link to another web service of ours. Where the link leaves room for a one-time login
 * token, signed-in users arrive signed in, and everybody else at the link's plain "location".
 */
export const openOutterLink = (url: string) => guard(() => follow(url), url)

async function follow(url: string) {
  const query = new URL(url).searchParams
  if (!query.get('token') || !url.includes(PLACEHOLDER)) {
    window.open(url)
    return
  }
  const location = query.get('location') ?? ''
  if (!useUserStore().isLoggedIn) {
    if (location) window.open(location)
    return
  }
  // A browser lets a page open a window only at once after the click, so that comes before the wait.
  const blank = isDesktopApp ? null : window.open('about:blank')
  const address = await withLoginToken(url).catch(error => {
    console.warn('The link opens without the login:', error)
    return location
  })
  if (!address) blank?.close()
  else if (blank) blank.location.href = address
  else window.open(address)
}

/** Answers a token that signs the user in once, on the website that the link leads to. */
const createOutterLoginToken = () =>
  request<ApiReply<string>>({ url: '/business/v1/createLoginToken', method: 'post', data: {} })

async function withLoginToken(url: string) {
  const isSameLogin = holdLogin()
  const token = dataOf(await createOutterLoginToken())
  if (!isSameLogin()) throw new Error('The login has ended meanwhile')
  return url.replace(PLACEHOLDER, () => token)
}
