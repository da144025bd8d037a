/** The two connections of a session to the service, which continue the same records each time. */
import { wait } from '../../../waiting'
import { EarphoneWsClient } from '../route/earphone-ws-client'
import { type AiSimulRouteConfig, SIDES } from '../route/protocol'
import type { AiSimulTranscriptUpdate } from '../route/route-reply'
import type { Session } from '../session'

/** Each call prepares new connections; the records go on. */
export function createClients(session: Session) {
  closeClients(session)
  const { engine, protocol, routes, failures } = session
  engine.transcripts.resetTransportState()
  for (const side of SIDES) {
    const route = routes[side]
    /** What fails while the session is still brought to life must not leave it running without a route. */
    const meet = (failure: () => void) => {
      if (session.isRunning) return failure()
      session.react(() => {
        if (session.clients[side] === client) failure()
      })
    }
    const onLost = () => meet(() => failures.onUnexpectedClose(session))
    const client = new EarphoneWsClient({
      openSocket: engine.options.openSocket,
      protocol,
      route,
      onTranscript: update => takeTranscript(session, route, update),
      onTts: (payload, last) => session.playback.take(side, payload, last),
      onFatalError: error => meet(() => failures.onFatalError(session, side, error)),
      onUnexpectedClose: onLost,
      onCongestion: onLost,
      onDiagnostic: (event, details) => session.log(event, { side, ...details }),
    })
    session.clients[side] = client
  }
}

function takeTranscript(
  session: Session,
  route: AiSimulRouteConfig,
  update: AiSimulTranscriptUpdate,
) {
  const { side, type, text, final, segmentStart } = update
  const { transcripts, publisher } = session.engine
  if (!transcripts.ingest(update, route)) return
  if (type === 'its') session.playback.meetTranslation(side)
  if (text.trim()) clearTimeout(session.noContentTimer)
  publisher.publish(final || segmentStart)
}

/**
 * Begins new connections. Settles when both routes have; fails with the first failure, the local one before
 * the remote.
 */
export async function connectClientPair(session: Session) {
  // A stop can only give up connections that have begun.
  if (session.cancelRequested) throw new Error('AI simul connection was cancelled')
  createClients(session)
  const connections = await Promise.allSettled(SIDES.map(side => session.clients[side]?.connect()))
  const failed = connections.find(connection => connection.status === 'rejected')
  if (failed) throw failed.reason
}

/** The records that the service has named, also remembered for the next connection. */
export function readRecordIds({ clients, recordIds }: Session) {
  for (const side of SIDES) {
    const id = clients[side]?.getRecordId()
    if (id) recordIds[side] = id
  }
  return recordIds
}

export function closeClients(session: Session) {
  readRecordIds(session)
  for (const side of SIDES) session.clients[side]?.close()
  session.clients = {}
}

/** Between the two tries to connect for the end of a record. */
const RETRY_DELAY_MS = 1000

/** One refused connection must not cost a record its end. */
async function connectForEnd(session: Session, client: EarphoneWsClient) {
  try {
    await client.connect()
  } catch (failure) {
    await wait(RETRY_DELAY_MS)
    // The session may have been given up by now.
    if (!Object.values(session.clients).includes(client)) throw failure
    await client.connect()
  }
}

/**
 * Ends both connections; neither waits for the other. The end of the records is told on another one where
 * a connection is not there. Answers how many ends the service has confirmed, and the first failure.
 */
export async function finishClients(session: Session, lastSession: boolean) {
  const finish = async (client: EarphoneWsClient) => {
    if (lastSession && !client.isReady) await connectForEnd(session, client)
    return client.finish(lastSession)
  }
  // A stop that was asked for meanwhile ends the records instead.
  const clients = lastSession || !session.cancelRequested ? Object.values(session.clients) : []
  const finishes = await Promise.allSettled(clients.map(finish))
  const completed = finishes.filter(one => one.status === 'fulfilled' && one.value).length
  const failure: unknown = finishes.find(one => one.status === 'rejected')?.reason
  return { completed, failure }
}

/** Ends the records that the service has named, after a start that came to nothing. */
export async function endBegunRecords({ clients }: Session) {
  const begun = Object.values(clients).filter(client => client.getRecordId())
  await Promise.allSettled(begun.map(client => client.finish(true)))
}
