import type { ServiceEnvelope } from '@/common/speech-cloud-frame'
import { showRequestFailure } from '../failure'
import { getEnterpriseInfo, SessionExpiredError } from '../request'
import { getSpeechCloudLogin, type Stamp } from './envelope'
import { replaceAIAuthToken } from './token'

/**
 * A service that refuses a request doesn't say whether only its login has ended: by a sign-in on
 * another computer, or with the visitor's token. Finds out, and answers whether the request is worth
 * sending once more, with the login that there is now.
 */
export async function replaceLogin({ c }: ServiceEnvelope<Pick<Stamp, 'token'>>) {
  const { session } = c.base.logooninfo as { session: string }
  if (session !== (getSpeechCloudLogin()?.session ?? '')) return true
  return session ? hasExpired() : replaceAIAuthToken(c.param.token)
}

/** Any signed request tells; its expiry signs the user out. */
async function hasExpired() {
  try {
    await getEnterpriseInfo({}, { quiet: true })
    return false
  } catch (error) {
    if (!(error instanceof SessionExpiredError)) return false
    showRequestFailure(error)
    return true
  }
}
