/**
 * The binary frame and the JSON headers of the speech cloud's sockets: a 4-byte
 * big-endian length, the UTF-8 JSON header of that length, then an optional payload (audio or an image).
 */
import type { ServiceAuth } from '@/shell/bridge/contract'
import { isRecord } from './is-record'

const LENGTH_BYTES = 4
const decoder = new TextDecoder()
const encoder = new TextEncoder()

export const SUCCESS = '000000'
export const SENSITIVE_CONTENT = '000014'
export const UNSUPPORTED_LANGUAGE = '020002'
export const LOGON_FAILED = '070007'
/** Answers the end of a session as well as success does. */
export const SESSION_OVER = '070403'

export type FrameHeader = Record<string, unknown>

/** What a frame of the interpretation services is for. */
export interface FrameKind {
  type: 'data' | 'close'
  /** The last audio before a pause or the end. */
  lastFrame?: boolean
  /** Nothing will follow in this record. */
  lastSession?: boolean
}

export interface LengthPrefixedFrame {
  header: FrameHeader
  payload: Uint8Array<ArrayBuffer>
}

/** The header of a request; `Base` and `Param` differ from service to service. */
export interface ServiceEnvelope<Param, Base = Record<string, unknown>> {
  cid: string
  c: { base: Base; param: Param }
  /** Whether this is the last frame of a streamed request. */
  l?: boolean
  /** The text to work on. */
  t?: string
  type: 'data' | 'close' | 'init'
  /** The server's session, in streamed requests. */
  s?: string
}

/** What every reply header carries, with missing fields filled in; services read their own from `FrameHeader`. */
export interface ServiceReply {
  cid: string
  t: string
  c: string
  d: string
  l: boolean
  s: string
  /** The result text; absent in frames that bring none. */
  r?: string
  /** Whether the frame completes a segment of a streamed result. */
  pgs: boolean
  recoglangs: string[]
  usellm: boolean
}

/** What a request says of the application and its user. */
export const requestBase = (auth: ServiceAuth, platform: 'PC' | 'Web', deviceid = 'default') => ({
  appid: auth.appid,
  bizid: auth.bizid,
  modelid: auth.modelid,
  pver: auth.version,
  accesskey: auth.accesskey,
  uid: auth.uid,
  logooninfo: { session: auth.session, traceid: auth.traceid },
  endpoint: { platform, sysid: 'default', sysver: 'default' },
  deviceid,
  nettype: '',
  version: '1644',
})

export function encodeFrame(header: object, payload?: Uint8Array): Uint8Array<ArrayBuffer> {
  const json = encoder.encode(JSON.stringify(header))
  const frame = new Uint8Array(LENGTH_BYTES + json.length + (payload?.length ?? 0))
  new DataView(frame.buffer).setUint32(0, json.length)
  frame.set(json, LENGTH_BYTES)
  if (payload) frame.set(payload, LENGTH_BYTES + json.length)
  return frame
}

/** Raises an error for a message that is cut short or whose header is no JSON object. */
export function decodeFrame(message: ArrayBuffer | Uint8Array<ArrayBuffer>): LengthPrefixedFrame {
  const bytes = message instanceof Uint8Array ? message : new Uint8Array(message)
  if (bytes.length < LENGTH_BYTES) throw new Error('Frame too short')
  const length = new DataView(bytes.buffer, bytes.byteOffset).getUint32(0)
  const end = LENGTH_BYTES + length
  if (bytes.length < end) throw new Error('Incomplete frame')
  const header: unknown = JSON.parse(decoder.decode(bytes.subarray(LENGTH_BYTES, end)))
  if (!isRecord(header) || Array.isArray(header)) throw new Error('Frame header is not an object')
  return { header, payload: bytes.subarray(end) }
}

export function readReply(header: FrameHeader): ServiceReply {
  const text = (key: string) => (typeof header[key] === 'string' ? (header[key] as string) : '')
  const languages = Array.isArray(header.recoglangs) ? header.recoglangs : []
  return {
    cid: text('cid'),
    t: text('t'),
    c: text('c'),
    d: text('d'),
    l: header.l === true,
    s: text('s'),
    r: typeof header.r === 'string' ? header.r : undefined,
    pgs: header.pgs === 'true' || header.pgs === true,
    recoglangs: languages.filter(code => typeof code === 'string' && code !== ''),
    usellm: header.usellm === true,
  }
}
