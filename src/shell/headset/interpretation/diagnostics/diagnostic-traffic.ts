/** Counts what comes at the rate of sound, where a line for each would bury all others. */
import { SUCCESS } from '@/common/speech-cloud-frame'
import type { AiSimulSide } from '../../../bridge/contract'
import { type DiagnosticDetails, numberDetail, sdkLine, stringDetail } from './diagnostic-class'

/**
 * No timer stands behind this: the age is compared when the next counted entry comes, so a window
 * can last longer than this if traffic pauses.
 */
export const DIAGNOSTIC_SUMMARY_INTERVAL_MS = 60_000

type Counts = Record<string, number>

/**
 * Totals of one side within one window. Fields still undefined disappear when the summary is
 * turned into JSON.
 */
class SocketCounters {
  audioRequests = 0
  audioRequestBytes = 0
  keepaliveRequests = 0
  keepaliveRequestBytes = 0
  responses = 0
  responsePayloadBytes = 0
  responseTextBytes = 0
  readonly responseTypes: Counts = {}
  maxBufferedAmount = 0
  firstRequestSequence?: number
  lastRequestSequence?: number
  firstResponseSequence?: number
  lastResponseSequence?: number
  sid?: string
  recordId?: string

  countRequest(details: DiagnosticDetails) {
    const bytes = numberDetail(details.payloadBytes) ?? 0
    // The else branch can take everything else as audio, because isHighFrequency lets only audio
    // and keepalive requests through to the counters.
    if (details.payloadKind === 'keepalive') {
      this.keepaliveRequests += 1
      this.keepaliveRequestBytes += bytes
    } else {
      this.audioRequests += 1
      this.audioRequestBytes += bytes
    }
    const sequence = numberDetail(details.requestSequence)
    // The first number seen stays and the last one moves on; an entry without a number changes
    // neither. After 7, none and 9 the range is 7 to 9.
    this.firstRequestSequence ??= sequence
    this.lastRequestSequence = sequence ?? this.lastRequestSequence
    const buffered = numberDetail(details.bufferedAmount) ?? 0
    this.maxBufferedAmount = Math.max(this.maxBufferedAmount, buffered)
    this.#keepNames(details)
  }

  countResponse(details: DiagnosticDetails) {
    this.responses += 1
    this.responsePayloadBytes += numberDetail(details.payloadBytes) ?? 0
    this.responseTextBytes += numberDetail(details.textBytes) ?? 0
    count(this.responseTypes, stringDetail(details.type) ?? 'unknown')
    const sequence = numberDetail(details.responseSequence)
    this.firstResponseSequence ??= sequence
    this.lastResponseSequence = sequence ?? this.lastResponseSequence
    this.#keepNames(details)
  }

  #keepNames({ sid, recordId }: DiagnosticDetails) {
    // The latest name wins, and an entry that lacks one doesn't erase what is known.
    this.sid = stringDetail(sid) ?? this.sid
    this.recordId = stringDetail(recordId) ?? this.recordId
  }
}

function count(counts: Counts, key: string) {
  counts[key] = (counts[key] ?? 0) + 1
}

/** What was counted between two summaries. */
export class TrafficWindow {
  readonly startedAt = performance.now()
  readonly ws: Partial<Record<AiSimulSide, SocketCounters>> = {}
  readonly headsetSdk = {
    messages: 0,
    levels: {} as Counts,
    categories: {} as Counts,
    /** The first message of each category. */
    samples: {} as Record<string, string>,
  }
  readonly #written = new Set<string>()

  /**
   * Worked out on each read from the monotonic clock, so a change of the system time doesn't
   * disturb it.
   */
  get age() {
    return Math.max(0, Math.round(performance.now() - this.startedAt))
  }

  /** Answers whether the entry needs no line of its own. */
  count(event: string, details: DiagnosticDetails) {
    // SDK lines come first because they need no side; whatever gets past this has a side that
    // isHighFrequency has checked, which is what makes the cast below hold.
    const line = sdkLine(event, details)
    if (line) return this.#countLine(line)
    const side = details.side as AiSimulSide
    const counters = this.ws[side] ?? new SocketCounters()
    this.ws[side] = counters
    if (event === 'wsRequest') counters.countRequest(details)
    else counters.countResponse(details)
    return true
  }

  #countLine({ level, category, message }: NonNullable<ReturnType<typeof sdkLine>>) {
    const sdk = this.headsetSdk
    sdk.messages += 1
    count(sdk.levels, level)
    count(sdk.categories, category)
    sdk.samples[category] ??= message
    // Encoded as an array so that the borders between the three texts stay clear and different
    // lines can't share a key.
    const key = JSON.stringify([level, category, message])
    // Info lines and repeats are only counted. The first warning or error of its kind answers
    // false and gets a line as well, after it has been added to the totals. The set lives as long
    // as the window, so the same warning is written again once a new window has begun.
    if (!['warning', 'error'].includes(level) || this.#written.has(key)) return true
    this.#written.add(key)
    return false
  }
}

export function isHighFrequency(event: string, details: DiagnosticDetails) {
  if (sdkLine(event, details)) return true
  if (details.side !== 'local' && details.side !== 'remote') return false
  if (event === 'wsRequest') {
    const isSound = details.payloadKind === 'audio' || details.payloadKind === 'keepalive'
    // The request that ends a stream or a session is kept as a line of its own, since a total
    // would hide when it was sent.
    return isSound && details.lastFrame !== true && details.lastSession !== true
  }
  // Responses with a failure code and those of type ctr are also left out of the counting, and so
  // reach the log in full.
  const { code = SUCCESS, type } = details
  return event === 'wsResponse' && code === SUCCESS && type !== 'ctr'
}
