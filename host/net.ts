import type { ClientRequest, ClientRequestConstructorOptions, IncomingMessage } from 'electron'
import { emitterOf, offered } from './not-offered'

/** A request of the shell; redirects are told, never followed. */
class HostClientRequest extends emitterOf('ClientRequest') {
  readonly #abort = new AbortController()
  readonly #url: string
  readonly #headers = new Headers()
  readonly #method: string

  constructor({ url, method = 'GET', redirect }: ClientRequestConstructorOptions) {
    super()
    if (!url || redirect !== 'manual') {
      throw new Error('not offered by the host layer: net.request without url and manual redirect')
    }
    this.#url = url
    this.#method = method
  }

  setHeader(name: string, value: string) {
    this.#headers.set(name, value)
  }

  end() {
    this.#run().catch(error => {
      if (!this.#abort.signal.aborted) this.emit('error', error.cause ?? error)
    })
    return this as never
  }

  abort() {
    this.#abort.abort()
    this.emit('abort')
  }

  async #run() {
    const response = await fetch(this.#url, {
      method: this.#method,
      headers: this.#headers,
      redirect: 'manual',
      signal: this.#abort.signal,
    })
    const headers = Object.fromEntries([...response.headers].map(([name, text]) => [name, [text]]))
    const location = response.headers.get('location')
    if (response.status >= 300 && response.status < 400 && location) {
      this.emit('redirect', response.status, 'GET', new URL(location, this.#url).href, headers)
      throw new Error('Redirect was cancelled')
    }
    const message = new HostIncomingMessage(response.status, response.statusText, headers)
    this.emit('response', message)
    await message.read(response)
  }
}

class HostIncomingMessage extends emitterOf('IncomingMessage') {
  constructor(
    readonly statusCode: number,
    readonly statusMessage: string,
    readonly headers: Record<string, string[]>,
  ) {
    super()
  }

  async read(response: Response) {
    try {
      for await (const chunk of response.body ?? []) this.emit('data', Buffer.from(chunk))
      this.emit('end')
    } catch (error) {
      this.emit('error', error)
    }
  }
}

type Offered = Exclude<keyof HostClientRequest & keyof ClientRequest, keyof NodeJS.EventEmitter>
true satisfies HostClientRequest extends Pick<ClientRequest, Offered> ? true : never
type Read = 'statusCode' | 'statusMessage'
true satisfies HostIncomingMessage extends Pick<IncomingMessage, Read> ? true : never

/** The browser's network as the shell uses it. */
export const net = offered('net', {
  request: (options: ClientRequestConstructorOptions) => new HostClientRequest(options),
})
