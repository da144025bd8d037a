/*
 * Signs an account in by a phone code or by a password; both ways end in the local `signIn`, which
 * opens the session and answers with the account's basic data. A code registers a number that has
 * no account yet, while a password is refused for one. The password way starts with getPuKey,
 * whose ticket is spent by a single try. Wrong passwords are counted by userid, in memory only.
 */
import { type Fields, filledText, number } from '../fields'
import { INVALID, ok, Refusal } from '../reply'
import { type Account, isPassword } from './accounts'
import type { AccountCall } from './call'
import { checkCode, type Desk, readPhone, sendCode } from './desk'

const LONGEST_SESSION = 30 * 86_400
const MOST_WRONG_PASSWORDS = 5
const LOCK_TIME = 10 * 60_000

export function registerSignIn(desk: Desk) {
  const { service, accounts, tickets } = desk
  const wrongPasswords = new Map<string, { count: number; last: number }>()

  const signIn = (account: Account, { param, device }: AccountCall, isNew: boolean) => {
    // Caps the wish of the client: 7,776,000 seconds (90 days) become 2,592,000 (30 days).
    const seconds = Math.min(number(param, 'expire'), LONGEST_SESSION)
    const session = accounts.signIn(account, device, seconds)
    return ok({ ...baseInfo(account), session, isnew: isNew ? 1 : 0 })
  }

  service.account('/login/phone/sendMsgCode', ({ param }) =>
    sendCode(desk, 'Sign-in', readPhone(param, '210101'), param, '210102'),
  )

  service.account('/login/phone/checkCode', call => {
    const refusals = { wrong: '210105', expired: '210106' }
    const { ccode, phone } = checkCode(desk, 'Sign-in', call.param, refusals)
    const known = accounts.byPhone(phone, ccode)
    return signIn(known ?? accounts.register(ccode, phone), call, !known)
  })

  service.account('/login/account/getPuKey', () => ok(tickets.issue()))

  service.account('/login/account/byPwd', call => {
    const { ccode, phone } = readPhone(call.param, '220203', 'loginid')
    if (number(call.param, 'type') !== 1) throw new Refusal(INVALID, 'type must be 1')
    // Spends the ticket before the account and the lock are looked at, so even a locked try costs
    // one.
    const password = readPassword(desk, call.param, '220202')

    const account = accounts.byPhone(phone, ccode)
    if (!account) throw new Refusal('220203', '账号不存在')
    const wrong = wrongPasswords.get(account.userid)
    const locked = wrong && wrong.count >= MOST_WRONG_PASSWORDS
    // Locked tries end before the password is compared and leave `last` alone, so they don't
    // prolong the lock: a fifth failure at 12:00 locks until 12:10.
    if (locked && Date.now() - wrong.last < LOCK_TIME) {
      throw new Refusal('220201', '密码错误次数过多，请稍后再试')
    }
    if (!isPassword(account, password)) {
      // After a lock has run out, a wrong password stores 1 and not 6, which gives a fresh round
      // of tries.
      const count = locked ? 1 : (wrong?.count ?? 0) + 1
      wrongPasswords.set(account.userid, { count, last: Date.now() })
      throw new Refusal('220204', '密码错误')
    }
    wrongPasswords.delete(account.userid)
    return signIn(account, call, false)
  })
}

/** The deciphered password of a request, whose ticket is used up. */
function readPassword({ tickets }: Desk, param: Fields, refusal: string) {
  const password = filledText(param, 'password')
  tickets.redeem(filledText(param, 'rcode'), refusal)
  return tickets.decipher(password, refusal)
}

export const baseInfo = ({ userid, nickname, ccode, phone, headpic }: Account) => ({
  userid,
  nickname,
  ccode,
  phone,
  headpic,
})
