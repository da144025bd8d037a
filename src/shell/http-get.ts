/** Gets files through the browser's own network, which knows the system's proxy and its certificates. */
import type { Readable } from 'node:stream'
import { type ClientRequestConstructorOptions, type IncomingMessage, net } from 'electron'

export const limits = {
  /** How long nothing may arrive. */
  silence: 30_000,
}

interface Options extends Pick<ClientRequestConstructorOptions, 'cache' | 'headers'> {
  /** Raises an error for an address that may not be asked, also when a redirect names it. */
  check(url: URL): void
  mostRedirects?: number
  /** Its abort, for whatever reason, ends the request with that reason. */
  controller?: AbortController
}

interface Answer {
  status: number
  /** To yet another address, after as many as may be followed. */
  isMoved: boolean
  /** As announced; 0 when unknown. */
  length: number
  body: AsyncIterable<Buffer>
}

/** `read` judges the status and takes the body; when it fails, the request ends. */
export async function httpGet<Result>(
  address: URL,
  { check, mostRedirects = 0, controller = new AbortController(), ...options }: Options,
  read: (answer: Answer) => Promise<Result>,
) {
  const { signal } = controller
  const silence = setTimeout(() => controller.abort(silent()), limits.silence)
  async function* bodyOf(response?: IncomingMessage) {
    // Electron's type leaves out that it is a stream.
    for await (const chunk of (response as unknown as Readable) ?? []) {
      silence.refresh()
      yield chunk
    }
  }
  async function get(url: URL, redirects: number): Promise<Answer> {
    check(url)
    const { status, location, response } = await send(url, options, signal)
    silence.refresh()
    const isMoved = location !== undefined && (status === 301 || status === 302)
    if (isMoved && redirects > 0) return get(new URL(location), redirects - 1)
    const length = Number(response?.headers['content-length']) || 0
    return { status, isMoved, length, body: bodyOf(response) }
  }
  try {
    const result = await read(await get(address, mostRedirects))
    signal.throwIfAborted()
    return result
  } catch (error) {
    // Keeps an earlier reason; otherwise nothing of the connection may outlive the failure.
    controller.abort(error)
    throw signal.reason
  } finally {
    clearTimeout(silence)
  }
}

const silent = () => Object.assign(new Error('The server has fallen silent'), { code: 'ETIMEDOUT' })

function send(url: URL, options: ClientRequestConstructorOptions, signal: AbortSignal) {
  signal.throwIfAborted()
  return new Promise<{ status: number; location?: string; response?: IncomingMessage }>(
    (resolve, reject) => {
      const request = net.request({ ...options, url: url.href, redirect: 'manual' })
      // The request ends here: the next address gets its own.
      request.on('redirect', (status, _, location) => resolve({ status, location }))
      request.on('response', response => {
        // Whoever reads the response hears of its failure, also when that comes first.
        response.on('error', () => {})
        resolve({ status: response.statusCode, response })
      })
      request.on('error', reject)
      signal.addEventListener('abort', () => {
        request.abort()
        reject(signal.reason)
      })
      request.end()
    },
  )
}
