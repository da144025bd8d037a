import type { Account, Accounts } from '../accounts/accounts'
import { choice, type Fields, filledText, record, text, texts } from '../fields'
import { HEADSET_MODEL, speechCloudClient } from '../keys'
import { INVALID, Refusal } from '../reply'
import { isLanguage } from './catalogue'
import { type Envelope, LOGON_FAILED, matching, traceId, UNSUPPORTED } from './envelope'

export type Logins = Pick<Accounts, 'bySession'>

/** Whoever was signed in when a connection began stays so until it ends. */
export function rememberLogins(accounts: Logins): Logins {
  const known = new Map<string, Account>()
  return {
    bySession(session, userid) {
      const login = `${session} ${userid}`
      const account = known.get(login) ?? accounts.bySession(session, userid)
      if (account) known.set(login, account)
      return account
    },
  }
}

/** Refuses strangers and users who are not signed in; answers who asks. */
export function checkShellClient(base: Fields, version: string, accounts: Logins) {
  choice(base, 'deviceid', ['default'])
  return checkClient(base, speechCloudClient.modelid, version, accounts)
}

/** The same for whoever asks with a headset, which names itself by its case. */
export function checkHeadsetClient(base: Fields, accounts: Logins) {
  filledText(base, 'deviceid')
  choice(base, 'accesskey', [speechCloudClient.accesskey])
  return checkClient(base, HEADSET_MODEL, '1644', accounts)
}

function checkClient(base: Fields, modelid: string, version: string, accounts: Logins) {
  const { accesskey: _, ...client } = speechCloudClient
  for (const [name, value] of Object.entries({ ...client, modelid })) choice(base, name, [value])
  choice(base, 'version', [version])
  choice(record(base, 'endpoint'), 'platform', ['PC'])
  const login = record(base, 'logooninfo')
  filledText(login, 'traceid')
  const account = accounts.bySession(text(login, 'session'), text(base, 'uid'))
  if (!account) throw new Refusal(LOGON_FAILED, 'The session is not valid')
  return account.userid
}

/** The languages between which sound or a picture is to be translated. */
export function languagePair(param: Fields, isKnown = isLanguage) {
  const [source = '', ...others] = texts(param, 'source')
  if (others.length > 0) throw new Refusal(INVALID, 'source must hold one language')
  const target = text(param, 'target')
  for (const code of [source, target]) {
    if (!isKnown(code)) throw new Refusal(UNSUPPORTED, `"${code}" is not translated`)
  }
  return { source, target }
}

/** A request for speech that comes with a headset; absent for one of a page. */
export function readHeadsetEnvelope(fields: Fields, accounts: Logins): Envelope | undefined {
  const c = record(fields, 'c')
  const base = record(c, 'base')
  if (base.modelid !== HEADSET_MODEL) return undefined
  const cid = matching(fields, 'cid', traceId)
  choice(fields, 'type', ['data'])
  checkHeadsetClient(base, accounts)
  return { cid, t: filledText(fields, 't'), base, param: record(c, 'param') }
}
