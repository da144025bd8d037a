import type { Endpoints } from '../endpoints'
import { type Fields, filledText, number } from '../fields'
import { ok, Refusal } from '../reply'
import type { Accounts } from './accounts'
import type { PhoneCodes, Purpose } from './codes'
import type { PasswordTickets } from './passwords'

/** What the endpoints of the account service work with. */
export interface Desk {
  service: Endpoints
  accounts: Accounts
  codes: PhoneCodes
  tickets: PasswordTickets
}

const digitsByRegion: Record<string, number> = { 86: 11, 852: 8, 853: 8 }

/** The region and number of a request; refuses with `code` what can't be a mobile number. */
export function readPhone(param: Fields, code: string, name = 'phone') {
  const ccode = filledText(param, 'ccode')
  const phone = filledText(param, name)
  if (!/^\d+$/.test(phone) || phone.length !== digitsByRegion[ccode]) {
    throw new Refusal(code, 'The mobile number is malformed')
  }
  return { ccode, phone }
}

/** Sends a code to a phone, that is, shows it to the person who runs the service. */
export function sendCode(
  desk: Desk,
  purpose: Purpose,
  { ccode, phone }: { ccode: string; phone: string },
  param: Fields,
  tooFrequent: string,
) {
  const sent = desk.codes.send(purpose, ccode, phone, number(param, 'expire'))
  if (!sent) throw new Refusal(tooFrequent, 'A code was sent a moment ago')
  desk.service.log(`${purpose} code for ${phone}: ${sent.code}`)
  return ok({ msgid: sent.msgid })
}

export function checkCode(
  desk: Desk,
  purpose: Purpose,
  param: Fields,
  refusals: { wrong: string; expired: string },
) {
  const phone = filledText(param, 'phone')
  const result = desk.codes.check(
    purpose,
    phone,
    filledText(param, 'msgid'),
    filledText(param, 'mcode'),
  )
  if (result === 'wrong') throw new Refusal(refusals.wrong, '验证码错误')
  if (result === 'expired') throw new Refusal(refusals.expired, '验证码已过期')
  return { ccode: result.ccode, phone }
}
