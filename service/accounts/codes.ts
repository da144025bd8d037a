import { randomInt, randomUUID } from 'node:crypto'

export type Purpose = 'Sign-in' | 'Registration' | 'Password recovery'

interface SentCode {
  msgid: string
  purpose: Purpose
  ccode: string
  phone: string
  code: string
  sent: number
  expires: number
  wrongTries: number
}

const MOST_TRIES = 5
const LONGEST_VALIDITY = 600

/** The codes that phones would have received. */
export class PhoneCodes {
  /** Seconds before a phone may be sent another code. */
  resendAfter = 60
  private sent: SentCode[] = []

  /** Nothing when the last code for this phone is too fresh. */
  send(purpose: Purpose, ccode: string, phone: string, seconds: number) {
    const now = Date.now()
    const last = this.last(phone, purpose)
    if (last && now - last.sent < this.resendAfter * 1000) return undefined
    const code: SentCode = {
      msgid: randomUUID().replaceAll('-', ''),
      purpose,
      ccode,
      phone,
      code: String(randomInt(1_000_000)).padStart(6, '0'),
      sent: now,
      expires: now + Math.min(seconds, LONGEST_VALIDITY) * 1000,
      wrongTries: 0,
    }
    this.sent = [...this.sent.filter(old => now - old.sent < LONGEST_VALIDITY * 1000), code]
    return code
  }

  last(phone: string, purpose?: Purpose) {
    return this.sent.findLast(one => one.phone === phone && (!purpose || one.purpose === purpose))
  }

  /** A right code counts once; too many wrong ones end it. "default" stands for the last message. */
  check(purpose: Purpose, phone: string, msgid: string, code: string) {
    const last = this.last(phone, purpose)
    if (!last || (msgid !== 'default' && msgid !== last.msgid)) return 'wrong'
    if (last.expires <= Date.now() || last.wrongTries >= MOST_TRIES) return 'expired'
    if (last.code !== code) {
      last.wrongTries += 1
      return 'wrong'
    }
    last.expires = 0
    return last
  }

  expire(phone: string) {
    for (const one of this.sent) if (one.phone === phone) one.expires = 0
  }
}
