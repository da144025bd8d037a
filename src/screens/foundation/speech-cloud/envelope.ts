import { requestBase, type ServiceEnvelope } from '@/common/speech-cloud-frame'
import { useUserStore } from '../user-store'
import { buildAuth } from './service-auth'
import { getAIAuthToken } from './token'

/** What every service's parameters begin or end with: when the request was made, and by which visitor. */
export interface Stamp {
  timestamp: string
  token: string
}

/** The login that its requests carry; none unless both the session and the user are known. */
export function getSpeechCloudLogin() {
  const { isLoggedIn, session, userInfo } = useUserStore()
  return isLoggedIn && session && userInfo ? { session, userid: userInfo.userid } : undefined
}

/**
 * The request of a page to one of the speech cloud's services. A signed-out user's request waits for the
 * anonymous token, and goes without one when there is none to be had.
 */
export async function createEnvelope<Param extends Pick<Stamp, 'token'>>(
  cid: string,
  text: string,
  createParam: (stamp: Stamp) => Param,
): Promise<ServiceEnvelope<Param>> {
  const timestamp = `${Date.now()}`
  const token = getSpeechCloudLogin() ? '' : await getAIAuthToken()
  // Read again: the user may have signed in or out during the wait.
  const login = getSpeechCloudLogin()
  const param = createParam({ timestamp, token: login ? '' : token })
  const base = requestBase(buildAuth(login ?? {}), 'Web')
  return { cid, c: { base, param }, l: false, t: text, type: 'data' }
}
