import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { WebSocketServer } from 'ws'
import { type Control, orderedAnswer } from './control'
import type { SocketHandler } from './endpoints'
import { allowOrigin, describe, type HttpHandler, readRequest, send } from './http'
import { pause } from './orders'
import type { Routes } from './routes'

type Log = (line: string) => void

/** Takes every HTTP request: records it, obeys what a test has ordered, and asks its handler. */
export function httpListener(control: Control, routes: Routes<HttpHandler>, log: Log) {
  // Browsers send a request again by themselves when its connection breaks.
  const dropped = new Set<string>()

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const arrived = await readRequest(request)
    const { path, headers } = arrived
    if (headers.authorization && dropped.has(headers.authorization)) return request.socket.destroy()

    control.recordRequest(arrived)
    const steer = control.take(path)
    if (steer.drop && headers.authorization) dropped.add(headers.authorization)
    await pause(steer.delay)
    if (steer.silent) return
    if (steer.drop === 'before') {
      await pause(steer.late)
      return request.socket.destroy()
    }

    arrived.forced = orderedAnswer(steer)
    const handler = routes.find(path)
    if (!handler) log(`Nothing answers ${arrived.method} ${path}`)
    const answer = handler ? await handler(arrived, response) : { status: 404, body: 'Not found' }
    if (arrived.refused) log(`Refused ${path}: ${arrived.refused}`)
    await pause(steer.late)
    if (steer.drop === 'after') return request.socket.destroy()
    if (answer) send(response, answer)
  }

  return async (request: IncomingMessage, response: ServerResponse) => {
    allowOrigin(request, response)
    if (request.method === 'OPTIONS') return send(response, { status: 204 })
    try {
      await answer(request, response)
    } catch (error) {
      // A client that gave up half-way is no failure of the service.
      if (request.destroyed && !request.complete) return
      log(`${request.url} failed: ${error instanceof Error ? error.stack : error}`)
      if (response.headersSent) response.destroy()
      else send(response, { status: 500, body: 'The local service failed' })
    }
  }
}

/** Opens sockets for their handlers, unless a test has ordered otherwise. */
export function socketListener(control: Control, routes: Routes<SocketHandler>, log: Log) {
  const sockets = new WebSocketServer({ noServer: true })

  return async (request: IncomingMessage, connection: Socket, head: Buffer) => {
    connection.on('error', () => connection.destroy())
    const opening = describe(request)
    const steer = control.take(opening.path)
    await pause(steer.delay)
    await pause(steer.late)
    if (steer.drop === 'before') return connection.destroy()

    const handler = routes.find(opening.path)
    if (!handler) log(`Nothing answers the socket ${opening.path}`)
    if (steer.status || !handler) {
      return connection.end(`HTTP/1.1 ${steer.status ?? 404} Refused\r\nConnection: close\r\n\r\n`)
    }
    sockets.handleUpgrade(request, connection, head, socket => {
      socket.on('error', () => socket.terminate())
      control.recordSocket(socket, opening.path)
      if (steer.drop === 'after') return socket.terminate()
      if (!steer.silent) handler(socket, opening)
    })
  }
}
