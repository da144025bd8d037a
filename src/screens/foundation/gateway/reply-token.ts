/*
 * Searches a reply depth first: the known fields of a record, then its usual places, then
 * everything else.
 */
import { isRecord } from '@/common/is-record'

const fields = ['X-Auth-Token', 'x-auth-token', 'xAuthToken', 'token', 'session', 'sessionId']
const usualPlaces = ['data', 'result', 'payload', 'content']

/** The first token in a login reply, wherever the service has put it. */
export function findToken(reply: unknown): string | undefined {
  if (!isRecord(reply)) return undefined
  for (const field of fields) {
    const value = reply[field]
    // Empty strings and numbers are passed over, so the search goes on to the next field.
    if (typeof value === 'string' && value) return value
  }
  const others = Object.keys(reply).filter(name => !usualPlaces.includes(name))
  for (const name of [...usualPlaces, ...others]) {
    const token = findToken(reply[name])
    if (token) return token
  }
  return undefined
}
