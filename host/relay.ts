import { randomBytes } from 'node:crypto'
import type { AddressInfo } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Connection, WireMessage } from './cdp'
import { HostWebContents } from './web-contents'

/** Commands that would change how the application behaves; their sender is told that all went well. */
const withheld = new Set([
  // Every window would believe to have the focus.
  'Emulation.setFocusEmulationEnabled',
  'Browser.setDownloadBehavior',
])

/** Commands that take a page elsewhere, which would look like the user's wish to close it. */
const navigations = new Set(['Page.navigate', 'Page.navigateToHistoryEntry', 'Page.reload'])

/** Lets a test driver speak to the browser, over a port that only it knows the path of. */
export async function openRelay(connection: Connection) {
  const path = `/${randomBytes(24).toString('hex')}`
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, path })
  await new Promise(resolve => server.once('listening', resolve))
  const clients = new Map<string, Client>()
  connection.onForeignEvent = message => clients.get(message.sessionId!)?.event(message)

  server.on('connection', async socket => {
    const early: WireMessage[] = []
    const keep = (data: Buffer) => early.push(JSON.parse(data.toString()))
    socket.on('message', keep)
    const { sessionId } = await connection.browser.send('Target.attachToBrowserTarget')
    const client = new Client(connection, socket, sessionId, clients)
    socket.off('message', keep)
    for (const message of early) client.command(message)
    socket.on('message', (data: Buffer) => client.command(JSON.parse(data.toString())))
  })
  return `ws://127.0.0.1:${(server.address() as AddressInfo).port}${path}`
}

class Client {
  readonly #connection: Connection
  readonly #socket: WebSocket
  readonly #root: string
  readonly #clients: Map<string, Client>
  /** The page behind each session. */
  readonly #targets = new Map<string, string>()

  constructor(
    connection: Connection,
    socket: WebSocket,
    root: string,
    clients: Map<string, Client>,
  ) {
    this.#connection = connection
    this.#socket = socket
    this.#root = root
    this.#clients = clients
    clients.set(root, this)
  }

  command({ id, method, params, sessionId }: WireMessage) {
    if (withheld.has(method!)) {
      this.#send({ id, sessionId, result: {} })
      return
    }
    if (navigations.has(method!)) {
      HostWebContents.fromTarget(this.#targets.get(sessionId!))?.expectNavigation()
    }
    // The driver finds replies empty: a page that copied them for it would pause after a long one.
    if (method === 'Network.enable') params = { maxTotalBufferSize: 0 }
    this.#connection.request({ method, params, sessionId: sessionId ?? this.#root }, reply =>
      this.#send({ ...reply, id, sessionId }),
    )
  }

  event(message: WireMessage) {
    const params = message.params as {
      sessionId: string
      targetInfo: { targetId: string }
      type?: string
    }
    if (message.method === 'Target.attachedToTarget') {
      this.#clients.set(params.sessionId, this)
      this.#targets.set(params.sessionId, params.targetInfo.targetId)
    }
    // The layer itself answers whether a window may close.
    if (message.method === 'Page.javascriptDialogOpening' && params.type === 'beforeunload') return
    const { sessionId } = message
    this.#send(sessionId === this.#root ? { ...message, sessionId: undefined } : message)
  }

  #send(message: WireMessage) {
    this.#socket.send(JSON.stringify(message))
  }
}
