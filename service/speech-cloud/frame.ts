import { Refusal } from '../reply'
import { INVALID } from './envelope'

/** A reply as the speech cloud's sockets send it: the header's length, the header as JSON, then any audio. */
export function replyFrame(header: object, payload: Buffer = Buffer.alloc(0)) {
  const json = Buffer.from(JSON.stringify(header), 'utf8')
  const length = Buffer.alloc(4)
  length.writeUInt32BE(json.length)
  return Buffer.concat([length, json, payload])
}

/** The JSON header of a request that came in such a frame. */
export function headerOf(message: Buffer) {
  const end = message.length < 4 ? 0 : 4 + message.readUInt32BE()
  if (end === 0 || end > message.length) throw new Refusal(INVALID, 'The frame is cut short')
  return message.toString('utf8', 4, end)
}
