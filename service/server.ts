import { createServer } from 'node:https'
import type { AddressInfo, Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { WebSocketServer } from 'ws'
import { Accounts } from './accounts/accounts'
import { accountEndpoint } from './accounts/call'
import { businessEndpoint, openBusinessEndpoint } from './business/call'
import { loadCertificate } from './certificate'
import { Control, orderedAnswer } from './control'
import { areas, type Endpoints, type SocketHandler, type Switches } from './endpoints'
import { allowOrigin, describe, type HttpHandler, readRequest, send } from './http'
import { Routes } from './routes'
import { UsedNonces } from './signature'
import { Store } from './store'

export const DEFAULT_PORT = 18443

export interface ServiceOptions {
  /** 0 takes a free port. */
  port?: number
  /** Folder to keep the state in; without it everything lives in memory. */
  data?: string
  /** Told what a person would want to see, such as sign-in codes. */
  log?: (line: string) => void
  /** Whether `control` keeps what arrives. */
  record?: boolean
}

export interface Service {
  port: number
  origin: string
  certificate: {
    /** The certificate as a PEM file. */
    path: string
    /** Base64 SHA-256 digest of its public key. */
    spki: string
  }
  control: Control & Switches
  close(): Promise<void>
}

/** Starts the local stand-in of the cloud service on loopback. */
export async function startService(options: ServiceOptions = {}): Promise<Service> {
  const { port = DEFAULT_PORT, data, log = () => {}, record = true } = options
  const { cert, key, path, spki } = loadCertificate()
  const control = new Control(record)
  const store = new Store(data)
  const httpRoutes = new Routes<HttpHandler>()
  const socketRoutes = new Routes<SocketHandler>()

  const server = createServer({ cert, key }, async (request, response) => {
    allowOrigin(request, response)
    if (request.method === 'OPTIONS') return send(response, { status: 204 })
    try {
      const arrived = await readRequest(request)
      control.recordRequest(arrived)
      const steer = control.take(arrived.path)
      if (steer.delay) await wait(steer.delay)
      if (steer.drop === 'before') return request.socket.destroy()
      if (steer.silent) return

      arrived.forced = orderedAnswer(steer)
      const handler = httpRoutes.find(arrived.path)
      if (!handler) log(`Nothing answers ${arrived.method} ${arrived.path}`)
      const answer = handler ? await handler(arrived, response) : { status: 404, body: 'Not found' }
      if (arrived.refused) log(`Refused ${arrived.path}: ${arrived.refused}`)
      if (steer.drop === 'after') return request.socket.destroy()
      if (answer) send(response, answer)
    } catch (error) {
      if (request.destroyed && !request.complete) return
      log(`${request.url} failed: ${error instanceof Error ? error.stack : error}`)
      if (response.headersSent) response.destroy()
      else send(response, { status: 500, body: 'The local service failed' })
    }
  })

  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', async (request, socket: Socket, head) => {
    socket.on('error', () => socket.destroy())
    const opening = describe(request)
    const steer = control.take(opening.path)
    if (steer.delay) await wait(steer.delay)
    if (steer.drop === 'before') return socket.destroy()

    const handler = socketRoutes.find(opening.path)
    if (!handler) log(`Nothing answers the socket ${opening.path}`)
    if (steer.status || !handler) {
      return socket.end(`HTTP/1.1 ${steer.status ?? 404} Refused\r\nConnection: close\r\n\r\n`)
    }
    sockets.handleUpgrade(request, socket, head, opened => {
      opened.on('error', () => opened.terminate())
      control.recordSocket(opened, opening)
      if (steer.drop === 'after') return opened.terminate()
      if (!steer.silent) handler(opened, opening)
    })
  })

  const connections = new Set<Socket>()
  server.on('connection', (socket: Socket) => {
    connections.add(socket)
    socket.on('close', () => connections.delete(socket))
  })

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const { port: listening } = server.address() as AddressInfo
  const origin = `https://localhost:${listening}`

  const accounts = new Accounts(store)
  const nonces = new UsedNonces()
  const gate = { accounts, nonces }
  const endpoints: Endpoints = {
    origin,
    accounts,
    store,
    log,
    http: (at, handler) =>
      httpRoutes.add(at, (request, response) => request.forced ?? handler(request, response)),
    socket: (at, handler) => socketRoutes.add(at, handler),
    account: (at, handler) => httpRoutes.add(`/account${at}`, accountEndpoint(nonces, at, handler)),
    business: (at, handler) => httpRoutes.add(at, businessEndpoint(gate, handler)),
    openBusiness: (at, handler) => httpRoutes.add(at, openBusinessEndpoint(gate, handler)),
  }
  const switches = Object.fromEntries(
    Object.entries(areas).map(([name, register]) => [name, register(endpoints)]),
  ) as Switches

  return {
    port: listening,
    origin,
    certificate: { path, spki },
    control: Object.assign(control, switches),
    async close() {
      const closed = new Promise(resolve => server.close(resolve))
      for (const socket of connections) socket.destroy()
      await closed
    },
  }
}
