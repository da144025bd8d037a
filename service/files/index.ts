import { once } from 'node:events'
import type { ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import type { Endpoints } from '../endpoints'
import type { Answer } from '../http'

const CHUNK = 65_536

/**
 * Files to download in tests:
 * - `/files/bytes/SIZE/NAME` has SIZE bytes; an ".exe" begins as one does. `?length=no` leaves out
 *   the Content-Length, `?stall=N` falls silent after N bytes, `?cut=N` breaks off after N bytes,
 *   `?rate=N` sends N bytes a second.
 * - `/files/redirect/N/NAME?to=PATH` leads to PATH, or to another server's address, after N redirects.
 */
export function files({ http, origin }: Endpoints) {
  http('/files/bytes/*', async ({ path, query }, response) => {
    const [, size, name = 'file'] = /^\/files\/bytes\/(\d+)(?:\/([^/]+))?$/.exec(path) ?? []
    if (size === undefined) return { status: 404, body: 'Not found' }
    response.writeHead(200, {
      'Content-Type': 'application/octet-stream',
      'Content-Disposition': `attachment; filename*=UTF-8''${name}`,
      ...(query.get('length') !== 'no' && { 'Content-Length': size }),
    })
    await sendBytes(response, Number(size), name, query)
    return undefined
  })

  http('/files/redirect/*', ({ path, search, query }): Answer => {
    const [, number, name = ''] = /^\/files\/redirect\/(\d+)(\/[^/]+)?$/.exec(path) ?? []
    const left = Number(number)
    const target = query.get('to')
    if (!left || !target) return { status: 404, body: 'Not found' }
    const next = left > 1 ? `/files/redirect/${left - 1}${name}?${search}` : target
    const { href } = new URL(next, origin)
    return { status: left % 2 ? 302 : 301, headers: { Location: href } }
  })
  return {}
}

async function sendBytes(
  response: ServerResponse,
  size: number,
  name: string,
  query: URLSearchParams,
) {
  const stall = numberOf(query, 'stall')
  const cut = numberOf(query, 'cut')
  const rate = numberOf(query, 'rate')
  const end = Math.min(size, stall, cut)
  const step = rate === Infinity ? CHUNK : Math.ceil(rate / 10)
  const closed = once(response, 'close').catch(() => {})

  for (let sent = 0; sent < end && !response.destroyed; sent += step) {
    const chunk = fileBytes(name, sent, Math.min(sent + step, end))
    if (!response.write(chunk)) await Promise.race([once(response, 'drain'), closed])
    if (rate !== Infinity) await wait(100)
  }
  if (cut < size) response.destroy()
  else if (stall >= size) response.end()
}

const numberOf = (query: URLSearchParams, name: string) => Number(query.get(name) ?? Infinity)

const pattern = Buffer.from(Array.from({ length: 251 }, (_, n) => n))

/** The bytes from `start` to `end` of a test file: byte n is n % 251, after an executable's mark. */
export function fileBytes(name: string, start: number, end: number) {
  const turn = start % pattern.length
  const turned = Buffer.concat([pattern.subarray(turn), pattern.subarray(0, turn)])
  const bytes = Buffer.alloc(end - start, turned)
  if (start === 0 && name.endsWith('.exe')) bytes.write('MZ')
  return bytes
}
