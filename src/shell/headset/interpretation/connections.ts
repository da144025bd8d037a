/** The two connections of a session to the service, which continue the same records each time. */
import type { AiSimulSide } from '../../bridge/contract'
import { shouldLogEarphoneDiagnosticToConsole } from './diagnostic-class'
import { EarphoneWsClient } from './earphone-ws-client'
import type { Engine } from './engine'
import { type AiSimulProtocolConfig, getAiSimulProtocolConfig, SIDES } from './protocol'
import type { Session } from './session'
import { takeTranscript } from './speech'
import { wait } from './time-limit'

export const protocolOf = (session: Session) => getAiSimulProtocolConfig(session.caseSerialNumber)

/** Each call begins new connections; the records go on. */
export function createClients(
  engine: Engine,
  session: Session,
  protocol: AiSimulProtocolConfig = protocolOf(session),
) {
  closeClients(session)
  engine.transcripts.resetTransportState()
  for (const side of SIDES) {
    /** What fails while the session is still brought to life must not leave it running without a route. */
    const meet = (failure: () => void) => {
      if (engine.isRunning(session)) return failure()
      engine.react(() => {
        if (session.clients[side] === client) failure()
      })
    }
    const onLost = () => meet(() => session.failures.onUnexpectedClose(session))
    const client = new EarphoneWsClient({
      openSocket: engine.options.openSocket,
      protocol,
      route: session.routes[side],
      onTranscript: update => takeTranscript(engine, session, update),
      onTts: (payload, last) => session.playback.take(side, payload, last),
      onFatalError: error => meet(() => session.failures.onFatalError(session, side, error)),
      onUnexpectedClose: onLost,
      onCongestion: onLost,
      onDiagnostic(event, details) {
        const toConsole = shouldLogEarphoneDiagnosticToConsole(event, details)
        engine.log(session, event, { side, ...details }, toConsole)
      },
    })
    session.clients[side] = client
  }
}

/** Settles when both routes have; fails with the first failure, the local one before the remote. */
export async function connectClientPair({ clients }: Session) {
  const connect = async (side: AiSimulSide) => {
    const client = clients[side]
    if (!client) throw new Error(`AI simul ${side} WS client is unavailable`)
    await client.connect()
  }
  const connections = await Promise.allSettled(SIDES.map(connect))
  const failed = connections.find(connection => connection.status === 'rejected')
  if (failed) throw failed.reason
}

/** The records that the service has named, also remembered for the next connection. */
export function recordIds({ clients, routes }: Session) {
  const ids: Partial<Record<AiSimulSide, string>> = {}
  for (const side of SIDES) {
    const id = clients[side]?.getRecordId() || routes[side].recordId
    if (id) ids[side] = routes[side].recordId = id
  }
  return ids
}

export function closeClients(session: Session) {
  recordIds(session)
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
 * Ends both connections, new ones as soon as they are there; neither waits for the other. Answers how many
 * ends the service has confirmed, and the first failure.
 */
export async function finishClients(session: Session, lastSession: boolean) {
  const finish = async (client: EarphoneWsClient) => {
    if (client.isNew) await connectForEnd(session, client)
    return client.finish(lastSession)
  }
  const finishes = await Promise.allSettled(Object.values(session.clients).map(finish))
  const completed = finishes.filter(one => one.status === 'fulfilled' && one.value).length
  const failure: unknown = finishes.find(one => one.status === 'rejected')?.reason
  return { completed, failure }
}

/** Ends the records that the service has named, after a start that came to nothing. */
export async function endBegunRecords(session: Session) {
  const begun = Object.values(session.clients).filter(client => client.getRecordId())
  await Promise.allSettled(begun.map(client => client.finish(true)))
  recordIds(session)
}
