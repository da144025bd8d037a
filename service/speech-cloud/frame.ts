import { INVALID, Refusal } from '../reply'
import { parseEnvelope } from './envelope'

/** A reply as the speech cloud's sockets send it: the header's length, the header as JSON, then any audio. */
export function replyFrame(header: object, payload: Buffer = Buffer.alloc(0)) {
  const json = Buffer.from(JSON.stringify(header), 'utf8')
  const length = Buffer.alloc(4)
  length.writeUInt32BE(json.length)
  return Buffer.concat([length, json, payload])
}

/** Splits a request that came in such a frame into its header and the bytes behind it. */
export function splitMessage(message: Buffer) {
  const end = message.length < 4 ? Infinity : 4 + message.readUInt32BE(0)
  if (end > message.length) throw new Refusal(INVALID, 'The frame is cut short')
  return { header: parseEnvelope(message.toString('utf8', 4, end)), payload: message.subarray(end) }
}
