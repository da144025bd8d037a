/*
 * Answers the first message on a summary socket. The request is checked and its record looked up;
 * then either a prepared script is played, or a summary is written and sent as one REMOTE_META
 * frame, numbered DELTA frames and a DONE frame. The record changes only when all pieces have been
 * sent. An error on the way ends the answer with an ERROR frame.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { boolean, choice, type Fields, filledText, isRecord, record, text, texts } from '../fields'
import { piecesOf } from '../pieces'
import type { LibraryRecord, RecordLibrary } from '../records/library'
import { EXHAUSTED, INVALID, Refusal } from '../reply'
import { writeSummary } from './write'

/** No more than this many times is a record summarised anew. */
const MOST_REVISIONS = 4
const PIECE = 10
/**
 * Milliseconds before the first piece; PAUSE follows each piece, and goes before each frame of a
 * script.
 */
const THINKING = 400
const PAUSE = 40

export interface SummaryFrame {
  type: string
  data?: Fields
}

/**
 * A record without a count reads as 0.
 */
export const revisionsOf = ({ content }: LibraryRecord) => Number(content.summaryRevisions ?? 0)

/** Writes one summary to a client, piece by piece, until it is complete or no longer wanted. */
export function serveSummary(
  socket: WebSocket,
  library: RecordLibrary,
  owner: string,
  takeScript: () => readonly (SummaryFrame | string)[] | undefined,
) {
  let sent = 0
  /** Every other frame comes as bytes: clients must read both. */
  const send = (frame: SummaryFrame | string) => {
    const message = typeof frame === 'string' ? frame : JSON.stringify(frame)
    // The count starts at 0, so the first and third frames are text, the second and fourth bytes.
    socket.send(sent++ % 2 ? Buffer.from(message) : message)
  }

  // Only one request is read per socket; later messages have no listener here.
  socket.once('message', async message => {
    try {
      const request: unknown = JSON.parse(`${message}`)
      if (!isRecord(request)) throw new Refusal(INVALID, 'The frame is no record')
      const found = readStart(request, library, owner)
      // Taken after the checks, so a refused request leaves the script for the next one.
      const script = takeScript()
      if (script) {
        for (const frame of script) {
          await wait(PAUSE)
          send(frame)
        }
      } else await write(found, request)
    } catch (error) {
      // Errors other than a Refusal, such as JSON that can't be parsed, are reported without their
      // own message.
      const [code, reason] =
        error instanceof Refusal ? [error.code, error.message] : [INVALID, 'Not readable']
      send({ type: 'ERROR', data: { code, message: reason } })
    }
  })

  async function write(found: LibraryRecord, request: Fields) {
    const target = text(request, 'target')
    const isRevised = typeof request.feedbackTag === 'string'
    // Only a request with a feedbackTag uses up a revision. With 4 used, another revision gives 5
    // and is refused, while a plain request stays at 4 and passes.
    const used = revisionsOf(found) + (isRevised ? 1 : 0)
    if (used > MOST_REVISIONS) throw new Refusal(EXHAUSTED, 'Nothing is left for this record')
    const result = writeSummary(found, target, isRevised)
    if (!result) throw new Refusal('001024', 'There is nothing to summarise')
    const summaryId = randomUUID().replaceAll('-', '')

    send({ type: 'REMOTE_META', data: { summaryId, recordBenefitUsed: used } })
    await wait(THINKING)
    for (const [place, delta] of piecesOf(result, PIECE).entries()) {
      // The client has left: the record keeps its former summary, and the revision isn't counted.
      if (socket.readyState !== socket.OPEN) return
      send({ type: 'DELTA', data: { seq: place + 1, delta } })
      await wait(PAUSE)
    }
    // Comes before DONE, so that the id in that frame already belongs to a summary in the record.
    library.complete(found, {
      summaryId,
      summary: { result, target },
      summaryRevisions: used,
    })
    send({ type: 'DONE', data: { summaryId } })
  }
}

/**
 * Fields such as traceId and scene must be right but aren't used any further; the record is looked
 * for among those of the owner.
 */
function readStart(request: Fields, library: RecordLibrary, owner: string) {
  choice(request, 'type', ['START'])
  for (const name of ['traceId', 'source', 'model', 'deviceId']) filledText(request, name)
  choice(request, 'scene', ['ist'])
  choice(request, 'target', ['cmn-Hans-CN', 'en-US'])
  text(request, 'content')
  record(request, 'exparam')
  if (!boolean(request, 'stream')) throw new Refusal(INVALID, 'Summaries are only streamed')
  const [recordId = '', ...others] = texts(request, 'recordIds')
  if (others.length > 0) throw new Refusal(INVALID, 'Only one record can be summarised')
  return library.find(owner, recordId)
}
