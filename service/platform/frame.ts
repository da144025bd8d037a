/** A reply as the platform's sockets send it: the header's length, the header as JSON, then any audio. */
export function replyFrame(header: object, payload: Buffer = Buffer.alloc(0)) {
  const json = Buffer.from(JSON.stringify(header), 'utf8')
  const length = Buffer.alloc(4)
  length.writeUInt32BE(json.length)
  return Buffer.concat([length, json, payload])
}
