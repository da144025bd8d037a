/*
 * Keeps the accounts, enterprises and sessions of the service in one stored state, which starts
 * out from the seeds. Lookups search its lists and hand out the stored objects themselves, not
 * copies. Methods that change something alter those objects or replace a list, and then save. A
 * session counts as valid while it is neither displaced nor past its time, and the lookups by
 * session rest on that one check. Passwords are kept only as salted hashes.
 */
import { randomUUID, scryptSync, timingSafeEqual } from 'node:crypto'
import type { Kept, Store } from '../store'
import { SEED_PASSWORD, type Seed, seedEnterprise, seeds } from './seeds'

export interface Account {
  userid: string
  nickname: string
  ccode: string
  phone: string
  headpic: string
  /**
   * Salt and hash, never the password itself. An account that was registered without a password
   * has none, and no password matches it.
   */
  password?: string
  membership?: { enterpriseId: string; role: 'ADMIN' | 'MEMBER'; joinTime: string }
  /** The user has asked to join an enterprise, which is still being looked at. */
  underReview?: boolean
}

export interface Enterprise {
  enterpriseId: string
  name: string
  maxMemberCount: number
  createTime: string
}

export interface Session {
  session: string
  userid: string
  modelid: string
  deviceid: string
  /**
   * In milliseconds since 1970, to compare with Date.now().
   */
  expires: number
  /** Signed out by a sign-in on another device. */
  displaced?: boolean
}

interface State {
  accounts: Account[]
  enterprises: Enterprise[]
  sessions: Session[]
}

/** Who uses the service, and on which devices. */
export class Accounts {
  private readonly state: Kept<State>

  constructor(store: Store) {
    this.state = store.keep('accounts', seededState)
  }

  /**
   * Without a region the first account with this number is found, whatever its region.
   */
  byPhone(phone: string, ccode?: string) {
    return this.state.value.accounts.find(
      account => account.phone === phone && (!ccode || account.ccode === ccode),
    )
  }

  /** The user of a valid session; with a user id, only if it is that user's. */
  bySession(session: string, userid?: string): Account | undefined {
    const found = this.session(session)
    if (!found || (userid !== undefined && found.userid !== userid)) return undefined
    return this.state.value.accounts.find(account => account.userid === found.userid)
  }

  /** A session that is still valid. */
  session(session: string) {
    const found = this.findSession(session)
    return found && !found.displaced && found.expires > Date.now() ? found : undefined
  }

  /**
   * Tells a session that was pushed out from one that is unknown or merely over, so that the user
   * can be given the reason.
   */
  wasDisplaced(session: string) {
    return this.findSession(session)?.displaced === true
  }

  private findSession(session: string) {
    return this.state.value.sessions.find(one => one.session === session)
  }

  sessionsOf({ userid }: Account) {
    return this.state.value.sessions.filter(
      one => one.userid === userid && this.session(one.session),
    )
  }

  /**
   * Does not look for an account with the same number: callers have to do that first, since
   * byPhone would go on finding the older one. The number 13911112222 gets the nickname 用户2222.
   */
  register(ccode: string, phone: string, password?: string) {
    const account: Account = {
      userid: randomUUID().replaceAll('-', ''),
      nickname: `用户${phone.slice(-4)}`,
      ccode,
      phone,
      headpic: '',
      ...(password && { password: hashPassword(password) }),
    }
    this.state.value.accounts.push(account)
    this.state.save()
    return account
  }

  /**
   * The account must be one that a lookup returned, because the change is made on the object
   * itself and then saved with the state.
   */
  setPassword(account: Account, password: string) {
    account.password = hashPassword(password)
    this.state.save()
  }

  /** Begins a session; an earlier one of the same account on the same computer ends with it. */
  signIn(account: Account, device: { modelid: string; deviceid: string }, seconds: number) {
    const { sessions } = this.state.value
    const now = Date.now()
    const session: Session = {
      session: randomUUID().replaceAll('-', ''),
      userid: account.userid,
      ...device,
      expires: now + seconds * 1000,
    }
    // Only "pc" sessions replace each other, and only on the same device. A sign-in with another
    // model, such as "Web", is added beside the earlier ones.
    const replaced = (old: Session) =>
      device.modelid === 'pc' &&
      old.modelid === 'pc' &&
      old.userid === account.userid &&
      old.deviceid === device.deviceid
    // Clears out the expired sessions of all accounts as well. Displaced ones stay until their
    // time is over, or wasDisplaced could not recognise them.
    this.state.value.sessions = [
      ...sessions.filter(old => old.expires > now && !replaced(old)),
      session,
    ]
    this.state.save()
    return session.session
  }

  signOut(session: string) {
    this.state.value.sessions = this.state.value.sessions.filter(one => one.session !== session)
    this.state.save()
  }

  /** Signs the account's sessions of a device out, as a sign-in elsewhere does. */
  displace(account: Account, deviceid?: string) {
    // Without a device id it takes all valid sessions of the account. Those displaced before are
    // not among them, so a second call returns 0.
    const sessions = this.sessionsOf(account).filter(
      one => deviceid === undefined || one.deviceid === deviceid,
    )
    for (const one of sessions) one.displaced = true
    this.state.save()
    return sessions.length
  }

  /** Ends the account's sessions as if their time were over. */
  expire(account: Account) {
    // Zero lies before any present time, so the sessions fail the validity check at once, yet they
    // don't count as displaced.
    for (const one of this.sessionsOf(account)) one.expires = 0
    this.state.save()
  }

  enterpriseOf({ membership }: Account) {
    return this.state.value.enterprises.find(one => one.enterpriseId === membership?.enterpriseId)
  }

  membersOf({ enterpriseId }: Enterprise) {
    return this.state.value.accounts.filter(
      account => account.membership?.enterpriseId === enterpriseId,
    )
  }

  /**
   * Takes the membership from the accounts first, so that none points to an enterprise that is
   * gone. The enterprise is removed by identity, so it must be the stored object and not a copy.
   */
  dissolve(enterprise: Enterprise) {
    for (const member of this.membersOf(enterprise)) delete member.membership
    this.state.value.enterprises = this.state.value.enterprises.filter(one => one !== enterprise)
    this.state.save()
  }
}

function seededState(): State {
  const created = '2025-03-03 09:00:00'
  // Hashed once and shared, so all seeds have the same salt and hash and the start pays for one
  // derivation.
  const password = hashPassword(SEED_PASSWORD)
  // Without a role the membership is left out altogether, which is how a seed outside the
  // enterprise looks.
  const account = ({ phone, nickname, role, underReview }: Seed): Account => ({
    userid: `seed${phone}`,
    nickname,
    ccode: '86',
    phone,
    headpic: '',
    password,
    ...(role && {
      membership: { enterpriseId: seedEnterprise.enterpriseId, role, joinTime: created },
    }),
    ...(underReview && { underReview }),
  })
  return {
    accounts: seeds.map(account),
    enterprises: [{ ...seedEnterprise, maxMemberCount: 50, createTime: created }],
    sessions: [],
  }
}

/** Cheap on purpose: these passwords guard nothing but a development service. */
const derive = (password: string, salt: string) => scryptSync(password, salt, 32, { N: 1024 })

function hashPassword(password: string) {
  const salt = randomUUID()
  // A UUID contains no colon, so splitting at the colon gives back exactly the salt and the 64
  // hexadecimal digits of the 32-byte hash.
  return `${salt}:${derive(password, salt).toString('hex')}`
}

export function isPassword(account: Account, password: string) {
  const [salt = '', hash = ''] = account.password?.split(':') ?? []
  // The empty hash is ruled out first, because timingSafeEqual throws when its two buffers differ
  // in length.
  return hash !== '' && timingSafeEqual(Buffer.from(hash, 'hex'), derive(password, salt))
}
