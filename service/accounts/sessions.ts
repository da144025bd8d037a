/*
 * Answers a device about its account, lists and signs out the account's devices, and ends the
 * device's own session. The calls go through `readAccount`, which turns the request's `session`
 * into an account or refuses with 020002. Only logout does its own lookup, because it tells
 * displaced sessions from invalid ones.
 */
import { type Fields, filledText } from '../fields'
import { ok, Refusal } from '../reply'
import type { Desk } from './desk'
import { baseInfo } from './sign-in'

/** What a signed-in device asks about its account and the account's other devices. */
export function registerSessions({ service, accounts }: Desk) {
  // Only the device list passes a `userid`; the other callers look up by the session alone.
  const readAccount = (param: Fields, userid?: string) => {
    const account = accounts.bySession(filledText(param, 'session'), userid)
    if (!account) throw new Refusal('020002', '会话失效')
    return account
  }

  service.account('/userinfo/query/baseInfo', ({ param }) => ok(baseInfo(readAccount(param))))

  service.account('/session/query/devList', ({ param }) => {
    const account = readAccount(param, filledText(param, 'userid'))
    const devices = accounts.sessionsOf(account).map(({ session, modelid, deviceid }) => ({
      current: session === param.session,
      modelid,
      deviceid,
    }))
    return ok(devices)
  })

  service.account('/session/offline', ({ param }) => {
    const signedOut = accounts.displace(readAccount(param), filledText(param, 'deviceid'))
    if (!signedOut) throw new Refusal('520201', '下线失败')
    return ok()
  })

  service.account('/logout/exit', ({ param }) => {
    const session = filledText(param, 'session')
    // Asked before `bySession`, so that a displaced session gets 410101 whatever the lookup below
    // would find.
    if (accounts.wasDisplaced(session)) throw new Refusal('410101', '账号已在其他设备登录')
    if (!accounts.bySession(session, filledText(param, 'userid'))) {
      throw new Refusal('410003', '会话失效')
    }
    accounts.signOut(session)
    return ok()
  })
}
