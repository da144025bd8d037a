/** The log of a start and of its session: a file of JSON lines. */
import { randomUUID } from 'node:crypto'
import type { LogFile } from '../../../log-file'
import {
  type DiagnosticDetails,
  diagnosticComponent,
  diagnosticLevel,
  shouldLogEarphoneDiagnosticToConsole,
} from './diagnostic-class'
import {
  DIAGNOSTIC_SUMMARY_INTERVAL_MS,
  isHighFrequency,
  TrafficWindow,
} from './diagnostic-traffic'

const TAG = '[AiSimul]'

/** Before these the traffic up to then is written down, as before every problem. */
const turningPoints = ['pauseRequested', 'stopRequested', 'sessionEnded']

export type CreateLogFile = (serviceSessionId: string) => Pick<LogFile, 'path' | 'append'>

/**
 * An entry passes through write, which either counts it in the current window or appends it as a
 * line. Summaries go back through write themselves; they are neither counted nor a reason to
 * flush, so this can't loop.
 */
export class DiagnosticsLog {
  readonly #serviceSessionId = randomUUID()
  readonly #createdAt = performance.now()
  #traffic: TrafficWindow | undefined
  #file: ReturnType<CreateLogFile> | undefined

  constructor(private readonly createFile: CreateLogFile) {}

  write(event: string, details: DiagnosticDetails = {}) {
    if (this.#isCounted(event, details)) return
    const level = diagnosticLevel(event, details)
    const isSdkLine = event === 'headsetEvent' && details.headsetEvent === 'log'
    // Warnings of the SDK don't close the window: that would drop its memory of lines already
    // written, and every repeat would get a line again.
    if ((level !== 'info' && !isSdkLine) || turningPoints.includes(event)) this.flushTraffic(true)
    const entry = {
      serviceSessionId: this.#serviceSessionId,
      event,
      component: diagnosticComponent(event),
      level,
      elapsedMs: Math.round(performance.now() - this.#createdAt),
      ...details,
    }
    if (shouldLogEarphoneDiagnosticToConsole(event, details)) console.log(TAG, entry)
    this.#append(entry)
  }

  flushTraffic(forced = false) {
    const traffic = this.#traffic
    if (!traffic || (!forced && traffic.age < DIAGNOSTIC_SUMMARY_INTERVAL_MS)) return
    // Let go before the summary is written, so that the next counted entry opens a fresh window.
    this.#traffic = undefined
    const { headsetSdk, ws } = traffic
    this.write('diagnosticTrafficSummary', {
      windowMs: traffic.age,
      ws,
      headsetSdk: headsetSdk.messages > 0 ? headsetSdk : undefined,
    })
  }

  #isCounted(event: string, details: DiagnosticDetails) {
    if (!isHighFrequency(event, details)) return false
    // An old window is closed before the entry is counted, so the entry that comes at 60 seconds
    // belongs to the new one.
    this.flushTraffic()
    this.#traffic ??= new TrafficWindow()
    return this.#traffic.count(event, details)
  }

  /** A log that can't be written never disturbs the session. */
  #append(entry: object) {
    // Wall-clock time for comparing with other logs; elapsedMs in the entry comes from the
    // monotonic clock.
    const timestamp = new Date().toISOString()
    try {
      // The file is created with the first entry. If that throws, the field stays empty and the
      // next entry tries again. The outer try takes what is thrown at once, the catch on append
      // what fails later; either way the entry is lost quietly.
      this.#file ??= this.#openFile()
      this.#file.append(`${JSON.stringify({ timestamp, ...entry })}\n`).catch(() => {})
    } catch {}
  }

  #openFile() {
    const file = this.createFile(this.#serviceSessionId)
    console.log(`${TAG} diagnostic file:`, file.path)
    return file
  }
}
