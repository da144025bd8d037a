import type { WebSocket } from 'ws'
import type { Sentence } from '../../native/stand-ins/meeting'
import type { Endpoints } from '../endpoints'
import type { Fields } from '../fields'
import { partOf } from '../ranges'
import { GONE, Refusal } from '../reply'
import { SESSION_OVER } from '../speech-cloud/envelope'
import { FrameConnection } from '../speech-cloud/frame-connection'
import { type Logins, rememberLogins } from '../speech-cloud/shell-client'
import type { Result } from './interpreter'
import { InterpretationRecord } from './record'
import { type InterpretationFrame, readFrame } from './request'

const PATH = '/interpretation'

/** The socket that takes live sound and answers what is said, in both languages. */
export function interpretation(endpoints: Endpoints) {
  const records = new Map<string, InterpretationRecord>()
  const connections = new Set<Connection>()
  const refusals: string[] = []
  let script: readonly Sentence[] | undefined
  endpoints.onReset(() => {
    records.clear()
    refusals.length = 0
    script = undefined
  })

  endpoints.socket(PATH, socket => {
    const connection = new Connection(socket, {
      logins: rememberLogins(endpoints.accounts),
      open(frame) {
        if (!frame.recordId) {
          const created = new InterpretationRecord(endpoints, frame.userid, frame, script)
          records.set(created.id, created)
          return created
        }
        const known = records.get(frame.recordId)
        if (known?.owner !== frame.userid) throw new Refusal(GONE, 'The record is gone')
        return known
      },
      refused(reason) {
        refusals.push(reason)
        endpoints.log(`Refused ${PATH}: ${reason}`)
      },
    })
    connections.add(connection)
    socket.on('close', () => connections.delete(connection))
  })

  endpoints.http('/files/recordings/*', ({ path, headers }) => {
    const name = /^\/files\/recordings\/([\w-]+)\.wav$/.exec(path)?.[1]
    const body = name && endpoints.store.readFile(name)
    return body ? partOf(body, 'audio/wav', headers.range) : { status: 404, body: 'Not found' }
  })

  return {
    /** What the service will recognise in the sound of the next records, with times from their start. */
    say(sentences: readonly Sentence[]) {
      script = sentences
    },
    /** Sends a reply to everyone who is connected, as if it had come from the sound. */
    tell(header: Fields) {
      for (const connection of connections) connection.send(header)
      return connections.size
    },
    /** The records since the last reset, oldest first. */
    records: () =>
      [...records.values()].map(record => ({
        id: record.id,
        sound: Buffer.concat(record.sound),
        isComplete: record.isComplete,
      })),
    /** Why frames were refused. */
    refusals: () => refusals,
  }
}

interface Desk {
  logins: Logins
  open(frame: InterpretationFrame): InterpretationRecord
  refused(reason: string): void
}

class Connection extends FrameConnection {
  private record: InterpretationRecord | undefined
  private place = 0

  constructor(
    socket: WebSocket,
    private readonly desk: Desk,
  ) {
    super(socket, desk.refused)
  }

  protected save() {
    this.record?.save()
  }

  protected async take(header: Fields, sound: Buffer) {
    const frame = readFrame(header, sound, this.desk.logins)
    const record = this.record ?? this.begin(frame)
    if (record.isComplete) {
      if (!frame.endsRecord) throw new Refusal(GONE, 'The record is complete')
      return this.send({ t: 'ctr', c: SESSION_OVER, d: 'The record is complete', l: true })
    }

    record.sound.push(Buffer.from(frame.pcm))
    if (frame.pcm.length > 0) this.answer(await record.interpreter.hear(frame.pcm, frame))
    if (frame.isLast || frame.type === 'close') this.answer(record.interpreter.finish(frame))
    if (frame.endsRecord) record.isComplete = true
  }

  private begin(frame: InterpretationFrame) {
    const record = this.desk.open(frame)
    this.record = record
    this.send({ t: 'ctr', recordid: record.id })
    // The last connection may have broken in mid-sentence; this one goes on with what follows.
    for (const result of record.interpreter.finish(frame)) record.keep(result)
    return record
  }

  private answer(results: Result[]) {
    for (const result of results) {
      const times = [result.begin, result.end]
      this.record?.keep(result)
      this.send({
        t: result.kind,
        r: result.text,
        pgs: `${result.isFinal}`,
        segmentstart: result.segmentStart,
        s: `interpretation-${this.place++}`,
        ...(result.kind === 'iat' ? { iatresulttime: times } : { itsrinfo: { itsreqtim: times } }),
      })
    }
  }
}
