/** The log of the headset's interpretation sessions: a file of JSON lines for each start. */
import type { AiSimulSide } from '../../bridge/contract'
import type { LogFile } from '../../log-file'
import { type DiagnosticDetails, diagnosticComponent, diagnosticLevel } from './diagnostic-class'
import {
  DIAGNOSTIC_SUMMARY_INTERVAL_MS,
  isHighFrequency,
  TrafficWindow,
} from './diagnostic-traffic'
import { SIDES } from './protocol'

const TAG = '[AiSimul]'

/** Before these the traffic up to then is written down, as before every problem. */
const turningPoints = ['pauseRequested', 'stopRequested', 'sessionEnded']

/** Whose log an entry belongs to: a session, or a start that has none yet. */
export interface DiagnosticContext {
  serviceSessionId: string
  /** When the start was asked for, on the monotonic clock. */
  createdAt: number
  traffic?: TrafficWindow
  /** The service's name for the connection of a route. */
  getServiceSession?(side: AiSimulSide): string | undefined
}

type File = Pick<LogFile, 'path' | 'append'>

export class DiagnosticsLog {
  #file: File | undefined

  constructor(private readonly createFile: (serviceSessionId: string) => File) {}

  startNewFile() {
    this.#file = undefined
  }

  write(
    context: DiagnosticContext,
    event: string,
    details: DiagnosticDetails = {},
    toConsole = true,
  ) {
    if (this.#isCounted(context, event, details)) return
    const level = diagnosticLevel(event, details)
    const isSdkLine = event === 'headsetEvent' && details.headsetEvent === 'log'
    if ((level !== 'info' && !isSdkLine) || turningPoints.includes(event))
      this.flushTraffic(context, true)
    const entry = {
      serviceSessionId: context.serviceSessionId,
      event,
      component: diagnosticComponent(event),
      level,
      elapsedMs: Math.round(performance.now() - context.createdAt),
      ...details,
      sid: details.sid ?? serviceSessionOf(context, details.side),
    }
    if (toConsole) console.log(TAG, entry)
    this.#append(entry)
  }

  flushTraffic(context: DiagnosticContext, forced = false) {
    const { traffic } = context
    if (!traffic || (!forced && traffic.age < DIAGNOSTIC_SUMMARY_INTERVAL_MS)) return
    context.traffic = undefined
    for (const side of SIDES) {
      const counters = traffic.ws[side]
      if (counters) counters.sid ??= serviceSessionOf(context, side)
    }
    const { headsetSdk, ws } = traffic
    const details = {
      windowMs: traffic.age,
      ws,
      headsetSdk: headsetSdk.messages > 0 ? headsetSdk : undefined,
    }
    this.write(context, 'diagnosticTrafficSummary', details, false)
  }

  #isCounted(context: DiagnosticContext, event: string, details: DiagnosticDetails) {
    if (!isHighFrequency(event, details)) return false
    this.flushTraffic(context)
    context.traffic ??= new TrafficWindow()
    return context.traffic.count(event, details)
  }

  /** A log that can't be written never disturbs the session. */
  #append(entry: { serviceSessionId: string }) {
    const timestamp = new Date().toISOString()
    try {
      this.#file ??= this.#openFile(entry.serviceSessionId)
      this.#file.append(`${JSON.stringify({ timestamp, ...entry })}\n`).catch(() => {})
    } catch {}
  }

  #openFile(serviceSessionId: string) {
    const file = this.createFile(serviceSessionId)
    console.log(`${TAG} diagnostic file:`, file.path)
    return file
  }
}

const serviceSessionOf = (context: DiagnosticContext, side: unknown) =>
  side === 'local' || side === 'remote' ? context.getServiceSession?.(side) : undefined
