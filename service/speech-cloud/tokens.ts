/*
 * Gives signed-out users a token in two steps. The business call signs the text of a body, and the
 * token service accepts that body only with its signature, checks its fields and issues a token.
 * Both signatures come from one stored secret, so nothing is kept for each token: its time of
 * issue and signature are enough to check it.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Endpoints } from '../endpoints'
import { choice, type Fields, filledText, isRecord, parsed, record, text } from '../fields'
import { speechCloudClient } from '../keys'
import { INVALID, ok, Refusal, SUCCESS } from '../reply'
import type { Store } from '../store'

const VALIDITY = 2 * 3_600_000
const SIGNATURE_VALIDITY = 5 * 60_000

/** Short-lived tokens for users who have not signed in. They stay good when the service starts anew. */
export class Tokens {
  private readonly state

  constructor(store: Store) {
    this.state = store.keep('platform-tokens', () => ({
      secret: randomBytes(32).toString('hex'),
      /** Tokens issued before count as expired. */
      validFrom: 0,
    }))
    // `keep` does not write anything itself; without this a new secret would be lost at a restart,
    // and its tokens with it.
    this.state.save()
  }

  sign(text: string) {
    return createHmac('sha256', this.state.value.secret).update(text).digest('base64url')
  }

  isSigned(text: string, signature: string) {
    const right = Buffer.from(this.sign(text))
    const given = Buffer.from(signature)
    // `timingSafeEqual` throws on unequal lengths, so these are compared first.
    return right.length === given.length && timingSafeEqual(right, given)
  }

  issue() {
    const now = Date.now()
    return `${now}.${this.sign(`token ${now}`)}`
  }

  /**
   * Without a dot the signature is empty and does not match. A token issued in the very
   * millisecond of `expireAll` counts as expired.
   */
  isValid(token: string) {
    const [issued = '', signature = ''] = token.split('.')
    const age = Date.now() - Number(issued)
    return (
      this.isSigned(`token ${issued}`, signature) &&
      age <= VALIDITY &&
      Number(issued) > this.state.value.validFrom
    )
  }

  expireAll() {
    this.state.value.validFrom = Date.now()
    this.state.save()
  }
}

/** The token service, and the business call that signs what is sent to it. */
export function registerTokens({ http, openBusiness }: Endpoints, tokens: Tokens) {
  openBusiness('/business/v1/getWebSign', ({ fields }) => {
    filledText(fields, 'timestamp')
    return ok(tokens.sign(filledText(fields, 'body')))
  })

  http('/auth/v1/token', request => {
    const refuse = (reason: string) => {
      request.refused = reason
      return { body: { retcode: '000401', desc: reason } }
    }
    const body = request.body.toString('utf8')
    request.data = parsed(body)
    if (request.method !== 'POST') return refuse('Only POST is answered')
    // Checked against the text as received, since JSON written anew could differ in spacing.
    if (!tokens.isSigned(body, String(request.headers.authorization ?? ''))) {
      return refuse('The signature does not match the body')
    }
    const fault = findFault(request.data)
    if (fault) return refuse(fault)
    return { body: { retcode: SUCCESS, desc: 'success', accesstoken: tokens.issue() } }
  })
}

function findFault(data: unknown) {
  if (!isRecord(data)) return 'The body is not a JSON record'
  try {
    choice(data, 'model', ['remote'])
    checkBase(record(data, 'base'))
    return undefined
  } catch (error) {
    // Only refusals become an answer; other errors are passed on.
    if (error instanceof Refusal) return error.message
    throw error
  }
}

function checkBase(base: Fields) {
  choice(base, 'appid', [speechCloudClient.appid])
  choice(base, 'df', [speechCloudClient.bizid])
  choice(base, 'version', ['1.0'])
  text(base, 'uid')
  const age = Date.now() - Number(filledText(base, 'timestamp'))
  // Negated so that a timestamp that is no number, whose age is NaN, is refused too.
  if (!(Math.abs(age) < SIGNATURE_VALIDITY)) throw new Refusal(INVALID, 'The timestamp is off')
}
