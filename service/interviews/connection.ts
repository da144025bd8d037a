import type { WebSocket } from 'ws'
import { asBuffer } from '../control'
import { choice, type Fields, filledText, isRecord, number } from '../fields'
import { INVALID, Refusal } from '../reply'
import type { Interview } from './interview'

const HEAD = 5
const PAYLOAD = 2560

interface Desk {
  save(): void
  /** The client has ended the interview: nothing can follow. */
  ended(): void
  refused(reason: string): void
}

/** One connection of an interview: sound as numbered frames, everything else as JSON texts. */
export function serveAnswers(socket: WebSocket, interview: Interview, desk: Desk) {
  let frames = 0
  let hasShortFrame = false
  let hasEnded = false
  let last: Promise<unknown> = Promise.resolve()

  const tell = (event: Fields) => {
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(event))
  }

  function hear(frame: Buffer) {
    const pcm = frame.subarray(HEAD)
    if (hasShortFrame) throw new Refusal(INVALID, 'Sound after the last frame')
    if (frame.length < HEAD || frame[0] !== 0) throw new Refusal(INVALID, 'Not a frame of sound')
    const seq = frame.readUInt32LE(1)
    if (seq !== frames) throw new Refusal(INVALID, `Frame ${seq} came in place of ${frames}`)
    if (pcm.length === 0 || pcm.length % 2 || pcm.length > PAYLOAD)
      throw new Refusal(INVALID, `${pcm.length} bytes of sound`)
    frames += 1
    hasShortFrame = pcm.length < PAYLOAD
    return interview.hear(Buffer.from(pcm))
  }

  function obey(message: string) {
    const order: unknown = JSON.parse(message)
    if (!isRecord(order)) throw new Refusal(INVALID, 'Not a record')
    switch (choice(order, 'type', ['ping', 'end', 'cancel_answer', 'set_answer_language'])) {
      case 'ping':
        number(order, 'ts')
        return tell({ type: 'pong' })
      case 'cancel_answer':
        return interview.cancel(filledText(order, 'reason'), filledText(order, 'qaId'))
      case 'set_answer_language':
        interview.language = choice(order, 'language', ['zh', 'en'])
        return
      case 'end':
        interview.pause()
        interview.cancel('session_ended')
        hasEnded = true
        desk.save()
        desk.ended()
        return tell({ type: 'session_ended', sessionId: interview.id })
    }
  }

  function refuse(error: unknown) {
    const reason = error instanceof Error ? error.message : String(error)
    desk.refused(reason)
    tell({ type: 'error', code: 'INVALID_MESSAGE', message: reason, fatal: true })
    socket.close(1008)
  }

  interview.tell = tell
  tell({ type: 'session_started', sessionId: interview.id })
  socket.on('message', (data, isBinary) => {
    const message = asBuffer(data)
    last = last.then(() => (isBinary ? hear(message) : obey(`${message}`))).catch(refuse)
  })
  socket.on('close', () => {
    last = last.then(() => hasEnded || desk.save())
  })
}
