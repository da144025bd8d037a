/** Ends what nobody speaks in, and what has lasted too long. */
import type { Engine } from './engine'
import { pauseSession } from './pause'
import type { Session } from './session'

/** Running time without a word after which a session pauses. */
const NO_CONTENT_TIMEOUT_MS = 5 * 60 * 1000
const DURATION_CHECK_MS = 1000

export function startNoContentTimer(engine: Engine, session: Session) {
  clearTimeout(session.noContentTimer)
  if (engine.transcripts.hasSpeech()) return
  session.noContentTimer = setTimeout(() => {
    if (!engine.isRunning(session) || engine.transcripts.hasSpeech()) return
    engine.log(session, 'noContentTimeout', { timeoutMs: NO_CONTENT_TIMEOUT_MS })
    engine.react(async () => {
      if (engine.isCurrent(session)) await pauseSession(engine, 'noContent')
    })
  }, NO_CONTENT_TIMEOUT_MS)
}

export function startDurationCheck(engine: Engine, session: Session) {
  session.durationTimer = setInterval(() => {
    const isOver = session.translationTime.elapsed >= session.options.durationLimitMs
    if (isOver && engine.isRunning(session)) reachDurationLimit(engine, session)
  }, DURATION_CHECK_MS)
}

/** Acts once, whoever noticed it first: no session goes on after it. */
export function reachDurationLimit(engine: Engine, session: Session) {
  engine.react(async () => {
    const { status, pauseCause } = engine.snapshot
    // While it connects again it is not over: the next check, or the service, will say so anew.
    const canPause = status === 'running' || status === 'paused'
    if (!engine.isCurrent(session) || !canPause || pauseCause === 'sessionDurationLimit') return
    engine.log(session, 'durationLimitReached', {
      durationLimitMs: session.options.durationLimitMs,
      translationElapsedMs: Math.round(session.translationTime.elapsed),
    })
    if (status === 'running') await pauseSession(engine, 'sessionDurationLimit')
    else engine.setStatus('paused', 'sessionDurationLimit')
  })
}
