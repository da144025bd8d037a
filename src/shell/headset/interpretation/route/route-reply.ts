/** What the interpretation service answers on a route's socket. */
import { type FrameHeader, SUCCESS } from '@/common/speech-cloud-frame'
import type { AiSimulSide } from '../../../bridge/contract'

/** A recognition ("iat") or translation ("its") result of a route. */
export interface AiSimulTranscriptUpdate {
  side: AiSimulSide
  type: 'iat' | 'its'
  text: string
  final: boolean
  /** The service begins a new paragraph here. */
  segmentStart: boolean
  /** In milliseconds of the route's sound. */
  beginMs?: number
  endMs?: number
  /** Counts the results of the stream. */
  textSerial?: number
  /** The recognition and the translation with which the new paragraph begins. */
  segmentSerial?: readonly [source: number, target: number]
}

export interface RouteReply {
  cid: string
  session: string
  type: string
  /** Empty where the service gave none. */
  code: string
  detail: string
  isError: boolean
  isLast: boolean
  recordId: string
  text: string
  header: FrameHeader
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

export function readRouteReply(header: FrameHeader): RouteReply {
  const code = textOf(header.c)
  return {
    cid: textOf(header.cid),
    session: textOf(header.s),
    type: textOf(header.t),
    code,
    detail: textOf(header.d),
    isError: code !== '' && code !== SUCCESS,
    isLast: header.l === true,
    recordId: textOf(header.recordid),
    text: textOf(header.pr) || textOf(header.r),
    header,
  }
}

export function readTranscriptUpdate(
  side: AiSimulSide,
  { type, text, header }: RouteReply,
): AiSimulTranscriptUpdate {
  const isTranslation = type === 'its'
  const translation = header.itsrinfo as FrameHeader | null | undefined
  const [beginMs, endMs] = timesOf(isTranslation ? translation?.itsreqtim : header.iatresulttime)
  return {
    side,
    type: isTranslation ? 'its' : 'iat',
    text,
    final: header.pgs === true || header.pgs === 'true',
    segmentStart: header.segmentstart === true,
    beginMs,
    endMs,
    textSerial: numberOf(header.textserial),
    segmentSerial: serialPairOf(header.segmentserial),
  }
}

const numberOf = (value: unknown) => (Number.isFinite(value) ? (value as number) : undefined)

function timesOf(times: unknown) {
  const [begin, end]: unknown[] = Array.isArray(times) ? times : []
  return [numberOf(begin), numberOf(end)]
}

function serialPairOf(value: unknown) {
  const isSerial = (serial: unknown) => Number.isInteger(serial) && (serial as number) >= 0
  return Array.isArray(value) && value.length === 2 && value.every(isSerial)
    ? (value as [number, number])
    : undefined
}
