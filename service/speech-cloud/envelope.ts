import type { Accounts } from '../accounts/accounts'
import { boolean, choice, type Fields, filledText, isRecord, parsed, record, text } from '../fields'
import { speechCloudClient } from '../keys'
import { INVALID, Refusal } from '../reply'
import type { Tokens } from './tokens'

/** A request of the application's pages to one of the speech cloud's sockets. */
export interface Envelope {
  cid: string
  /** The text to work on. */
  t: string
  base: Fields
  param: Fields
}

export const NOT_SIGNED_IN = '010005'
/** The session was valid once, or never. */
export const LOGON_FAILED = '070007'
/** The end of a record was told before. */
export const SESSION_OVER = '070403'
/** The service doesn't know the language, or can't do this with it. */
export const UNSUPPORTED = '020002'

export const uuid = /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/
export const traceId = /^[\da-f]{12}4[\da-f]{3}[89ab][\da-f]{15}$/

export function parseEnvelope(message: string): Fields {
  const envelope = parsed(message)
  if (!isRecord(envelope)) throw new Refusal(INVALID, 'The message is not a JSON record')
  return envelope
}

/** Refuses whatever the speech cloud would not understand. */
export function readEnvelope(fields: Fields): Envelope {
  const cid = matching(fields, 'cid', uuid)
  choice(fields, 'type', ['data'])
  if (boolean(fields, 'l')) throw new Refusal(INVALID, 'l must be false in a single message')
  const c = record(fields, 'c')
  const base = record(c, 'base')
  checkBase(base)
  const param = record(c, 'param')
  matching(param, 'timestamp', /^\d{13}$/)
  return { cid, t: filledText(fields, 't'), base, param }
}

function checkBase(base: Fields) {
  const endpoint = record(base, 'endpoint')
  choice(endpoint, 'platform', ['Web'])
  choice(endpoint, 'sysid', ['default'])
  choice(endpoint, 'sysver', ['default'])
  matching(record(base, 'logooninfo'), 'traceid', traceId)
  for (const [name, value] of Object.entries(speechCloudClient)) choice(base, name, [value])
  choice(base, 'deviceid', ['default'])
  choice(base, 'version', ['1644'])
  text(base, 'nettype')
}

/** Lets signed-in users in by their session, all others by a token; never by both. */
export function checkLogin({ base, param }: Envelope, accounts: Accounts, tokens: Tokens) {
  const session = text(record(base, 'logooninfo'), 'session')
  const uid = text(base, 'uid')
  const token = text(param, 'token')
  if (Boolean(session) !== Boolean(uid)) throw new Refusal(INVALID, 'session needs its uid')
  if (session && token) throw new Refusal(INVALID, 'session and token exclude each other')
  const isKnown = session ? accounts.bySession(session, uid) !== undefined : tokens.isValid(token)
  if (!isKnown) throw new Refusal(NOT_SIGNED_IN, 'Neither the session nor the token is valid')
}

export function matching(fields: Fields, name: string, pattern: RegExp) {
  const value = text(fields, name)
  if (!pattern.test(value)) throw new Refusal(INVALID, `${name} has a wrong form: "${value}"`)
  return value
}
