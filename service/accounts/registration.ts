/*
 * Registration and password recovery run through the same three steps: a code is sent to a phone,
 * the checked code is exchanged for a ticket, and the ticket is spent together with the new
 * password. The ticket carries the phone that passed the check, so the last step acts on that
 * phone. Registration wants a number without an account and recovery one that has an account, and
 * both ask this before a code is sent and again at the end.
 */
import { filledText } from '../fields'
import { ok, Refusal } from '../reply'
import { checkCode, type Desk, readPhone, sendCode } from './desk'

const SESSION_SECONDS = 30 * 86_400

/** Registration with a password, and a new password for those who forgot theirs. */
export function registerRegistration(desk: Desk) {
  const { service, accounts, tickets } = desk

  service.account('/register/phone/sendMsgCode', ({ param }) => {
    const target = readPhone(param, '110103')
    if (accounts.byPhone(target.phone, target.ccode)) throw new Refusal('110101', '手机号已注册')
    return sendCode(desk, 'Registration', target, param, '110102')
  })

  service.account('/register/phone/checkCode', ({ param }) => {
    const refusals = { wrong: '110203', expired: '110201' }
    const target = checkCode(desk, 'Registration', param, refusals)
    return ok(tickets.issue(target))
  })

  service.account('/register/phone/submit', ({ param, device }) => {
    const phone = filledText(param, 'phone')
    const enciphered = filledText(param, 'password')
    // Redeeming spends the ticket at once, so after a refusal further down the client needs a new
    // rcode.
    const target = tickets.redeem(filledText(param, 'rcode'), '110301')
    // A ticket from `/login/account/getPuKey` has no target and ends here too, as `undefined`
    // equals no phone.
    if (target?.phone !== phone) throw new Refusal('110302', 'The code was for another number')
    const password = tickets.decipher(enciphered, '110303')
    if (accounts.byPhone(phone, target.ccode)) throw new Refusal('110305', '手机号已注册')
    const account = accounts.register(target.ccode, phone, password)
    const session = accounts.signIn(account, device, SESSION_SECONDS)
    return ok({ session, userid: account.userid })
  })

  service.account('/userinfo/findPwdV2/sendMsgCode', ({ param }) => {
    const target = readPhone(param, '390103')
    if (!accounts.byPhone(target.phone, target.ccode)) throw new Refusal('390101', '账号不存在')
    return sendCode(desk, 'Password recovery', target, param, '390102')
  })

  service.account('/userinfo/findPwdV2/checkCode', ({ param }) => {
    const refusals = { wrong: '390202', expired: '390203' }
    const target = checkCode(desk, 'Password recovery', param, refusals)
    return ok(tickets.issue(target))
  })

  service.account('/userinfo/findPwdV2/submitPwd', ({ param }) => {
    const enciphered = filledText(param, 'password')
    const target = tickets.redeem(filledText(param, 'rcode'), '390301')
    // Stays undefined for a ticket without a target, which then gets 390302 just like a phone
    // without an account.
    const account = target && accounts.byPhone(target.phone, target.ccode)
    if (!account) throw new Refusal('390302', 'The rcode belongs to no account')
    accounts.setPassword(account, tickets.decipher(enciphered, '390303'))
    return ok()
  })
}
