/** The frames of the headset's sockets: those of the speech cloud, with a limit on the header. */
import { decodeFrame, encodeFrame, type FrameHeader } from '@/common/speech-cloud-frame'

/**
 * 1,048,576 bytes, for the header alone; the payload is not limited here.
 */
export const MAX_JSON_BYTES = 1024 * 1024
const LENGTH_BYTES = 4
const TOO_LARGE = 'AI simul frame metadata is too large'

interface BinaryFrame {
  meta: FrameHeader
  payload: Uint8Array<ArrayBuffer>
}

export function encodeBinaryFrame(header: object, payload?: Uint8Array) {
  const frame = encodeFrame(header, payload)
  // What remains is the header: a frame of 1104 bytes with a payload of 100 has 1104 - 4 - 100 =
  // 1000.
  const length = frame.length - LENGTH_BYTES - (payload?.length ?? 0)
  if (length > MAX_JSON_BYTES) throw new Error(TOO_LARGE)
  return frame
}

export function decodeBinaryFrame(message: Uint8Array<ArrayBuffer>): BinaryFrame {
  if (message.length < LENGTH_BYTES) throw new Error('AI simul frame is shorter than its header')
  // The offset matters, because the message may be a view into a larger buffer. `getUint32` reads
  // big-endian by default. A length of 8 needs 12 bytes in all.
  const length = new DataView(message.buffer, message.byteOffset).getUint32(0)
  if (length > MAX_JSON_BYTES) throw new Error(TOO_LARGE)
  if (message.length < LENGTH_BYTES + length)
    throw new Error('AI simul frame metadata is incomplete')
  const { header, payload } = decodeFrame(message)
  return { meta: header, payload }
}
