import { randomUUID } from 'node:crypto'
import type { Endpoints } from '../endpoints'
import { PhoneCodes } from './codes'
import type { Desk } from './desk'
import { PasswordTickets } from './passwords'
import { registerRegistration } from './registration'
import { registerSessions } from './sessions'
import { registerSignIn } from './sign-in'

/** The account service: sign-in, registration, password recovery and the sessions of devices. */
export function accounts(service: Endpoints) {
  const codes = new PhoneCodes()
  const desk: Desk = { service, accounts: service.accounts, codes, tickets: new PasswordTickets() }
  registerSignIn(desk)
  registerRegistration(desk)
  registerSessions(desk)

  const find = (phone: string) => {
    const account = desk.accounts.byPhone(phone)
    if (!account) throw new Error(`${phone} has no account`)
    return account
  }

  return {
    /** The code that a phone received last. */
    code(phone: string) {
      const last = codes.last(phone)
      if (!last) throw new Error(`No code was sent to ${phone}`)
      return last.code
    },
    expireCode: (phone: string) => codes.expire(phone),
    /** Seconds before a phone may be sent another code; 60 at the start. */
    resendAfter(seconds: number) {
      codes.resendAfter = seconds
    },
    /** Signs in on another computer, and so gives a session for tests that begin signed in. */
    signIn(phone: string) {
      const account = desk.accounts.byPhone(phone) ?? desk.accounts.register('86', phone)
      const device = { modelid: 'pc', deviceid: randomUUID().replaceAll('-', '') }
      const session = desk.accounts.signIn(account, device, 86_400)
      return { userid: account.userid, session }
    },
    /** Signs all devices of an account out, as a sign-in elsewhere does. */
    displace: (phone: string) => desk.accounts.displace(find(phone)),
    /** Lets the sessions of an account run out. */
    expire: (phone: string) => desk.accounts.expire(find(phone)),
  }
}
