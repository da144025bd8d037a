import type { IncomingMessage } from 'node:http'
import { request } from 'node:https'
import type { ClientRequest, ClientRequestConstructorOptions } from 'electron'
import { WebSocket } from 'ws'
import { emitterOf, offered } from './not-offered'

/** A request of the shell; redirects are told, never followed. */
class HostClientRequest extends emitterOf('ClientRequest') {
  readonly #request
  #isAborted = false

  constructor({ url, method = 'GET', redirect, headers }: ClientRequestConstructorOptions) {
    super()
    if (!url || redirect !== 'manual') {
      throw new Error('not offered by the host layer: net.request without url and manual redirect')
    }
    this.#request = request(url, { method, headers })
    this.#request.on('response', response => this.#receive(response, url))
    this.#request.on('error', error => {
      if (!this.#isAborted) this.emit('error', error)
    })
  }

  end() {
    this.#request.end()
    return this as never
  }

  abort() {
    if (this.#isAborted) return
    this.#isAborted = true
    this.#request.destroy()
    this.emit('abort')
  }

  #receive(response: IncomingMessage, url: string) {
    const { statusCode = 0, headers } = response
    if (statusCode < 300 || statusCode >= 400 || !headers.location) {
      this.emit('response', response)
      return
    }
    this.emit('redirect', statusCode, 'GET', new URL(headers.location, url).href, headers)
    this.#request.destroy(new Error('Redirect was cancelled'))
  }
}

type Offered = Exclude<keyof HostClientRequest & keyof ClientRequest, keyof NodeJS.EventEmitter>
true satisfies HostClientRequest extends Pick<ClientRequest, Offered> ? true : never

/** Names the address that it goes to as its origin, as Electron's does. */
class HostWebSocket extends WebSocket {
  constructor(url: string) {
    super(url, { origin: new URL(url.replace(/^ws/, 'http')).origin })
    // The close that follows tells of a failure; an error that nobody hears would end the shell.
    this.on('error', () => {})
  }
}

/** The browser's network as the shell uses it. */
export const net = offered('net', {
  request: (options: ClientRequestConstructorOptions) => new HostClientRequest(options),
  WebSocket: HostWebSocket,
})
