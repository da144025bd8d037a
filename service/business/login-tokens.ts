/*
 * Hands out tokens that last five minutes and trades each for one redirect; they are held in
 * memory only.
 */
import { randomUUID } from 'node:crypto'
import type { Endpoints } from '../endpoints'
import { ok } from '../reply'
import { page } from '../web/page'

const TOKEN_VALIDITY = 5 * 60_000

/** Tokens that carry a login to the maker's other websites, each good for one visit. */
export function registerLoginTokens({ business, http, origin }: Endpoints) {
  const tokens = new Map<string, number>()

  business('/business/v1/createLoginToken', () => {
    const token = randomUUID().replaceAll('-', '')
    tokens.set(token, Date.now() + TOKEN_VALIDITY)
    return ok(token)
  })

  http('/AccountService/v1/loginRedirect/saasToken', ({ query }) => {
    const token = query.get('token') ?? ''
    // An unknown token counts as expired at 0, so one comparison covers unknown, used and old
    // ones.
    const expires = tokens.get(token) ?? 0
    // Removed before the checks, so a visit with an unsuitable location uses the token up too.
    tokens.delete(token)
    if (expires < Date.now()) return page(403, '登录凭证已失效', 'The login token is not valid')
    const location = query.get('location') ?? ''
    if (!URL.canParse(location) || new URL(location).origin !== origin) {
      return page(400, '无法打开该地址', 'This address can not be opened')
    }
    return { status: 302, headers: { Location: location } }
  })
}
