/*
 * Plays the part of the application's pages towards the speech cloud's sockets. `envelopeOf` and
 * `translateParam` build a message, and `exchange` opens a socket, sends the message and gathers
 * the decoded reply frames.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { WebSocket } from 'ws'
import { speechCloudClient } from '../keys'
import type { Service } from '../server'
import { type SpeechCloudService, speechCloudPaths } from './steering'

export interface ReceivedFrame {
  header: Record<string, unknown>
  payload: Buffer
  /**
   * Milliseconds since the epoch, taken when the frame was read here.
   */
  at: number
}

export interface Login {
  userid: string
  session: string
}

/** An envelope as the application's pages send it; signed-out users carry a token. */
export function envelopeOf(t: string, param: object, login: Login | string) {
  // A string is a token. It leaves session and uid empty, while a login leaves the token empty,
  // because `checkLogin` refuses a mixture of both.
  const user = typeof login === 'string' ? undefined : login
  return {
    cid: randomUUID() as string,
    c: {
      base: {
        endpoint: { platform: 'Web', sysid: 'default', sysver: 'default' },
        logooninfo: {
          session: user?.session ?? '',
          traceid: randomUUID().replaceAll('-', ''),
        },
        nettype: '',
        ...speechCloudClient,
        deviceid: 'default',
        uid: user?.userid ?? '',
        version: '1644',
      },
      param: { ...param, timestamp: `${Date.now()}`, token: user ? '' : login },
    },
    l: false,
    t,
    type: 'data',
  }
}

/**
 * `more` comes last, so it can replace any of the defaults, not just add to them.
 */
export const translateParam = (source: string, target: string, usellm = false, more = {}) => ({
  savetransrecord: false,
  source: [source],
  target,
  rwflag: false,
  llmparam: { usellm },
  extparam: {},
  ...more,
})

export async function openSocket(service: Service, name: SpeechCloudService) {
  const address = service.origin.replace('https', 'wss') + speechCloudPaths[name]
  const socket = new WebSocket(`${address}?ts=${Date.now()}`, {
    ca: readFileSync(service.certificate.path),
  })
  // The error listener outlives the opening; a first error after that has no effect here, and the
  // close event ends the exchange.
  await new Promise((resolve, reject) => {
    socket.once('open', resolve)
    socket.once('error', reject)
  })
  return socket
}

/** Sends one message and collects what comes until the last frame, or until the connection ends. */
export async function exchange(
  service: Service,
  name: SpeechCloudService,
  message: string | Buffer,
) {
  const socket = await openSocket(service, name)
  const frames: ReceivedFrame[] = []
  // Closing resolves too, so the list may be empty or lack a frame with `l` true when the service
  // gave no full answer.
  await new Promise<void>(resolve => {
    socket.on('close', () => resolve())
    socket.on('message', (data: Buffer) => {
      const frame = readFrame(data)
      frames.push(frame)
      if (frame.header.l === true) resolve()
    })
    socket.send(message)
  })
  socket.close()
  return frames
}

function readFrame(data: Buffer): ReceivedFrame {
  // The first four bytes hold the header's length in bytes: for 20, the JSON spans bytes 4 to 23
  // and the payload begins at 24.
  const end = 4 + data.readUInt32BE(0)
  const header = JSON.parse(data.toString('utf8', 4, end))
  return { header, payload: data.subarray(end), at: Date.now() }
}
