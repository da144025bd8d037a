import { createHash, createHmac, timingSafeEqual } from 'node:crypto'
import type { Opening } from './http'

/** Who signs, and how its requests are marked. */
export interface SigningClient {
  /** First word of the Authorization header. */
  scheme: string
  accessKeyId: string
  accessKeySecret: string
}

/** What a signature covers besides the headers. */
export interface SignedContent {
  path: string
  /** Every query text that may have been signed. */
  queries: string[]
  contentMd5: string
  contentType: string
}

const CLOCK_TOLERANCE = 15 * 60_000

/** Checks a request's signature headers; returns what is wrong with them, if anything. */
export function findSignatureFault(
  { method, headers }: Pick<Opening, 'method' | 'headers'>,
  content: SignedContent,
  client: SigningClient,
  now: number,
): string | undefined {
  const date = header(headers['x-date'])
  const nonce = header(headers.nonce)
  if (header(headers['x-ca-version']) !== '1.1') return 'X-Ca-Version is not 1.1'
  if (!/^[0-9a-f]{32}$/.test(nonce)) return 'Nonce is not 32 lower-case hex digits'
  if (new Date(date).toUTCString() !== date) return 'x-date is not an HTTP date'
  if (Math.abs(Date.parse(date) - now) > CLOCK_TOLERANCE) return 'x-date is too far from now'
  if (headers['content-md5'] === undefined) return 'Content-MD5 is missing'
  if (header(headers['content-md5']) !== content.contentMd5) return 'Content-MD5 does not match'

  const [, scheme, keyId, signature = ''] =
    /^(\S+) ([^:]+):(\S+)$/.exec(header(headers.authorization)) ?? []
  if (scheme !== client.scheme) return `Authorization is not of the scheme ${client.scheme}`
  if (keyId !== client.accessKeyId) return 'The access key is unknown'

  const signed = content.queries.some(query => {
    const lines = [method, content.path, query, content.contentMd5, content.contentType]
    const text = [...lines, date, nonce, '', ''].join('\n')
    const expected = createHmac('sha1', client.accessKeySecret).update(text).digest()
    const given = Buffer.from(signature, 'base64')
    return given.length === expected.length && timingSafeEqual(given, expected)
  })
  return signed ? undefined : 'The signature does not match'
}

export const md5 = (text: string) => createHash('md5').update(text, 'utf8').digest('base64')

function header(value: string | string[] | undefined) {
  return Array.isArray(value) ? value.join(', ') : (value ?? '')
}

/** The nonces of the last minutes: a request that comes twice is refused. */
export class UsedNonces {
  private readonly seen = new Map<string, number>()

  /** Whether this nonce is new; it is used from now on. */
  use(nonce: string) {
    const now = Date.now()
    for (const [old, at] of this.seen) {
      if (now - at < 2 * CLOCK_TOLERANCE) break
      this.seen.delete(old)
    }
    if (this.seen.has(nonce)) return false
    this.seen.set(nonce, now)
    return true
  }
}
