/** What the answer service tells, checked where it enters. */
import { isRecord } from '@/common/is-record'
import type { TazuAnswerStart, TazuError, TazuTranscript } from '../bridge/contract'

/**
 * `type` tells the variants apart. The `seq` of an answer's start stands beside `content`, not in
 * it: the pages are sent only `content`, while `describeEvent` logs the number.
 */
export type TazuServerEvent =
  | { type: 'session_started'; content: { sessionId: string } }
  | { type: 'asr_partial'; content: TazuTranscript }
  | { type: 'transcription'; content: TazuTranscript }
  | { type: 'answer_start'; seq: number; content: TazuAnswerStart }
  | { type: 'answer_chunk'; content: { qaId: string; delta: string } }
  | { type: 'answer_done'; content: { qaId: string; answer: string } }
  | { type: 'answer_cancelled'; content: { qaId: string; reason: string } }
  | { type: 'session_ended'; content: { sessionId: string } }
  | { type: 'error'; content: TazuError }
  | { type: 'pong' }

type Message = Record<string, unknown>

/**
 * A field that is missing or of the wrong type becomes '', so an event of a known type is never
 * refused for its fields.
 */
const text = (value: unknown) => (typeof value === 'string' ? value : '')
/**
 * Keeps a number a number and a text a text: 3 stays 3, '3' stays '3', and null becomes ''. For
 * `number` below, '3' then gives 3, while '' and 'abc' give 0.
 */
const name = (value: unknown) => (typeof value === 'number' ? value : text(value))
/** What is neither number nor text isn't converted: a list may be nested too deeply for that. */
const number = (value: unknown) => Number(name(value)) || 0

/**
 * Whether the words are final is told by the type of the message, not by a field in it.
 */
const transcript = (message: Message, isFinal: boolean): TazuTranscript => ({
  text: text(message.text),
  segmentId: name(message.segment_id),
  speaker: name(message.speaker),
  seq: number(message.seq),
  isFinal,
})

/** Nothing for a message that is no event. */
export function readServerEvent(bytes: Uint8Array): TazuServerEvent | undefined {
  const message = parse(bytes)
  if (!message) return
  const { type, fatal } = message
  // Read for every type, though only some carry them; the others leave the '' unused.
  const [sessionId, qaId] = [text(message.sessionId), text(message.qaId)]
  switch (type) {
    case 'session_started':
    case 'session_ended':
      return { type, content: { sessionId } }
    case 'asr_partial':
    case 'transcription':
      return { type, content: transcript(message, type === 'transcription') }
    case 'answer_start': {
      const [question, modelName] = [text(message.question), text(message.modelName)]
      return { type, seq: number(message.seq), content: { qaId, question, modelName } }
    }
    case 'answer_chunk':
      return { type, content: { qaId, delta: text(message.delta) } }
    case 'answer_done':
      return { type, content: { qaId, answer: text(message.answer) } }
    case 'answer_cancelled':
      return { type, content: { qaId, reason: text(message.reason) } }
    case 'error': {
      const [code, reason] = [text(message.code), text(message.message)]
      return { type, content: { code, message: reason, fatal: Boolean(fatal) } }
    }
    case 'pong':
      return { type }
  }
  // Names only the type, as the rest of the message may hold what was said.
  console.warn('[Tazu] Unknown message of the service:', type)
}

/**
 * Bytes that are no JSON and JSON that is no record end alike: one line in the console and
 * undefined, never an error for the caller.
 */
function parse(bytes: Uint8Array): Message | undefined {
  try {
    const message: unknown = JSON.parse(new TextDecoder().decode(bytes))
    if (isRecord(message)) return message
  } catch {
    // Told below, with everything else that is no record.
  }
  console.error('[Tazu] A message of the service is not readable')
}

/** What the log may hold of an event: never what was said, asked or answered. */
export function describeEvent(event: TazuServerEvent) {
  // Texts are replaced by their lengths: a transcription of 'hello' is logged with a `textLength`
  // of 5. Only the message of an error is kept as it is.
  const { type } = event
  switch (type) {
    case 'asr_partial':
    case 'transcription':
      return { type, seq: event.content.seq, textLength: event.content.text.length }
    case 'answer_start':
      return { type, qaId: event.content.qaId, seq: event.seq }
    case 'answer_chunk':
      return { type, qaId: event.content.qaId, deltaLength: event.content.delta.length }
    case 'answer_done':
      return { type, qaId: event.content.qaId, answerLength: event.content.answer.length }
    case 'error':
      return { type, code: event.content.code, message: event.content.message }
  }
  // What has no case above, such as a cancelled answer, is logged by its type alone.
  return { type }
}
