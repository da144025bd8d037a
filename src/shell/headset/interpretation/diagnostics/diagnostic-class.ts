/** Which part of a session an entry of its log is about, how serious it is, and who should see it. */
import { SUCCESS } from '@/common/speech-cloud-frame'

export type DiagnosticDetails = Record<string, unknown>
type DiagnosticLevel = 'error' | 'warning' | 'info'

/**
 * Names that the prefixes in diagnosticComponent don't catch, so an event listed neither here nor
 * there counts as part of the session.
 */
const wsEvents = ['ctrError', 'terminalCtr', 'invalidAudioPacket', 'sensitiveContentFrameDropped']
const headsetEvents = ['sdkDroppedFrames', 'uplinkQuality']
const errors = ['fatalError', 'wsFatal', 'ctrError', 'wsTerminalTimeout']
const warnings = [
  'audioQueueCongested',
  'invalidAudioPacket',
  'uplinkQuality',
  'sdkDroppedFrames',
  'sensitiveContentFrameDropped',
  'sessionStartRejected',
]
/** The everyday traffic of the sockets and of the headset. */
const fileOnly = [
  'wsOpen',
  'wsFinishBegin',
  'wsRequestConfig',
  'wsRequest',
  'wsResponse',
  'headsetEvent',
  'deviceAvailabilityRefreshed',
  'diagnosticTrafficSummary',
]

export function diagnosticComponent(event: string) {
  // The first match decides: audioQueueCongested is ws by its prefix, ctrError is ws by the list,
  // and a name that fits nothing, such as pauseRequested, is session.
  if (/^headset/.test(event) || headsetEvents.includes(event)) return 'headset'
  if (/^(ws|first|audioQueue)/.test(event) || wsEvents.includes(event)) return 'ws'
  return /^(tts|greeting)/.test(event) ? 'tts' : 'session'
}

export function diagnosticLevel(event: string, details: DiagnosticDetails): DiagnosticLevel {
  // Errors are tested before warnings, so wsTerminalTimeout is an error by its place in the list
  // although its ending alone would make it a warning.
  if (errors.includes(event) || /(Failed|Error)$/.test(event) || tellsError(event, details))
    return 'error'
  if (warnings.includes(event) || /(Drop|Dropped|Timeout|Incomplete)$/.test(event)) return 'warning'
  if (event === 'wsClose' && details.intentional === false) return 'warning'
  // Only a line of the SDK brings a level of its own; unknown or unusual levels fall back to info.
  const { level } = sdkLine(event, details) ?? {}
  return level === 'error' || level === 'warning' ? level : 'info'
}

function tellsError(event: string, { code, phase, headsetEvent }: DiagnosticDetails) {
  // A response without a code is no error; isHighFrequency treats a missing code as success in the
  // same way.
  if (event === 'wsResponse') return code !== undefined && code !== SUCCESS
  if (event === 'headsetCommand') return phase === 'failed'
  return event === 'headsetEvent' && headsetEvent === 'error'
}

export function shouldLogEarphoneDiagnosticToConsole(event: string, details: DiagnosticDetails) {
  // A close with no word on intent is shown on the console, while diagnosticLevel needs an
  // explicit false to call it a warning.
  if (event === 'wsClose') return details.intentional !== true
  if (event === 'terminalCtr') return details.complete !== true
  if (event === 'headsetCommand') return details.phase === 'failed'
  return !fileOnly.includes(event)
}

/** A line that the headset's SDK wrote in its own log. */
export function sdkLine(event: string, { headsetEvent, payload }: DiagnosticDetails) {
  if (event !== 'headsetEvent' || headsetEvent !== 'log') return undefined
  // Object() turns null or undefined into an empty object, so the reads below can't throw and the
  // defaults apply.
  const line: DiagnosticDetails = Object(payload)
  const text = (name: string) => stringDetail(line[name])
  return {
    level: text('level') ?? 'unknown',
    category: text('category') ?? 'unknown',
    message: text('message') ?? '',
  }
}

/**
 * An empty string gives undefined, so that a fallback after ?? takes its place.
 */
export const stringDetail = (value: unknown) =>
  typeof value === 'string' && value !== '' ? value : undefined
/**
 * Number.isFinite converts nothing: NaN, Infinity and numeric strings like '12' all give
 * undefined.
 */
export const numberDetail = (value: unknown) =>
  Number.isFinite(value) ? (value as number) : undefined
