/*
 * Drives the diagnostics log with fake time and an in-memory file, then checks which entries
 * become lines and in what order. Each appended line is parsed back from JSON, so the assertions
 * see what a reader of the file would. Both cases share the log and the lines, which are made anew
 * before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { DiagnosticsLog } from './diagnostics-log'

let lines: Record<string, unknown>[]
let log: DiagnosticsLog

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  lines = []
  const append = async (line: string) => void lines.push(JSON.parse(line))
  log = new DiagnosticsLog(() => ({ path: '', append }))
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
})

const sound = { side: 'local', payloadKind: 'audio', payloadBytes: 320, requestSequence: 1 }
const events = () => lines.map(({ event }) => event)

it('counts sound, and sums it up once a minute and before whatever matters', () => {
  // One request a second from 0 to 129: the one at 60 closes a window of 60, the one at 120 closes
  // the next, and the last ten wait for pauseRequested below.
  for (let second = 0; second < 130; second++) {
    log.write('wsRequest', sound)
    vi.advanceTimersByTime(1000)
  }
  expect(lines).toMatchObject([
    { event: 'diagnosticTrafficSummary', windowMs: 60_000, ws: { local: { audioRequests: 60 } } },
    { event: 'diagnosticTrafficSummary' },
  ])
  log.write('headsetEvent', { headsetEvent: 'deviceKey' })
  log.write('pauseRequested')
  expect(events().slice(2)).toEqual(['headsetEvent', 'diagnosticTrafficSummary', 'pauseRequested'])
})

it('writes ends, errors and a repeated warning of the SDK once', () => {
  log.write('wsRequest', { ...sound, lastFrame: true })
  log.write('wsResponse', { side: 'local', code: '000000', type: 'tts' })
  log.write('wsResponse', { side: 'local', code: '500000', type: 'tts' })
  const payload = { level: 'warning', category: 'link', message: 'slow' }
  // All 100 are counted, but only the first gets a line.
  for (let time = 0; time < 100; time++) log.write('headsetEvent', { headsetEvent: 'log', payload })
  log.flushTraffic(true)
  expect(lines.map(({ event, level }) => [event, level])).toEqual([
    ['wsRequest', 'info'],
    ['diagnosticTrafficSummary', 'info'],
    ['wsResponse', 'error'],
    ['headsetEvent', 'warning'],
    ['diagnosticTrafficSummary', 'info'],
  ])
  expect(lines.at(-1)).toMatchObject({ headsetSdk: { messages: 100 } })
})
