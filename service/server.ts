import { createServer } from 'node:https'
import type { AddressInfo, Socket } from 'node:net'
import { accounts } from './accounts'
import { Accounts } from './accounts/accounts'
import { accountEndpoint } from './accounts/call'
import { business } from './business'
import { businessEndpoint, openBusinessEndpoint } from './business/call'
import { type Certificate, loadCertificate } from './certificate'
import { Control } from './control'
import { conversations } from './conversations'
import { documents } from './documents'
import type { Endpoints, SocketHandler } from './endpoints'
import { files } from './files'
import type { HttpHandler } from './http'
import { images } from './images'
import { interpretation } from './interpretation'
import { interviews } from './interviews'
import { httpListener, socketListener } from './listeners'
import { records } from './records'
import { Routes } from './routes'
import { UsedNonces } from './signature'
import { speechCloud } from './speech-cloud'
import { Store } from './store'
import { summaries } from './summaries'
import { termbases } from './termbases'
import { web } from './web'

/**
 * What the service answers, by area. Each area is a function that registers its paths and returns
 * the switches by which tests steer it; they appear as `service.control.<area>`.
 */
const areas = {
  accounts,
  business,
  documents,
  termbases,
  files,
  web,
  speechCloud,
  interpretation,
  conversations,
  interviews,
  images,
  records,
  summaries,
}

type Switches = { [Area in keyof typeof areas]: ReturnType<(typeof areas)[Area]> }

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
  certificate: Certificate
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

  const server = createServer({ cert, key }, httpListener(control, httpRoutes, log))
  server.on('upgrade', socketListener(control, socketRoutes, log))
  server.keepAliveTimeout = 60_000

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
  // "localhost" would be looked for at ::1 first, and Windows waits long for an answer from there.
  const origin = `https://127.0.0.1:${listening}`

  const nonces = new UsedNonces()
  const gate = { accounts: new Accounts(store), nonces }
  const endpoints: Endpoints = {
    origin,
    accounts: gate.accounts,
    store,
    log,
    onReset: listener => control.onReset(listener),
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
