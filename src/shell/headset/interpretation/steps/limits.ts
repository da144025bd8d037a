/** Ends what nobody speaks in, and what has lasted too long. */

import type { Session } from '../session'
import { pauseSession } from './pause'

/** Running time without a word after which a session pauses. */
const NO_CONTENT_TIMEOUT_MS = 5 * 60 * 1000
const DURATION_CHECK_MS = 1000

export function startNoContentTimer(session: Session) {
  clearTimeout(session.noContentTimer)
  if (session.engine.transcripts.hasSpeech()) return
  session.noContentTimer = setTimeout(() => {
    if (!session.isRunning) return
    session.log('noContentTimeout', { timeoutMs: NO_CONTENT_TIMEOUT_MS })
    session.react(async () => {
      if (session.isRunning) await pauseSession(session, 'noContent')
    })
  }, NO_CONTENT_TIMEOUT_MS)
}

export function startDurationCheck(session: Session) {
  session.durationTimer = setInterval(() => {
    const isOver = session.translationTime.elapsed >= session.options.durationLimitMs
    if (isOver && session.isRunning) reachDurationLimit(session)
  }, DURATION_CHECK_MS)
}

/** Acts once, whoever noticed it first: no session goes on after it. */
export function reachDurationLimit(session: Session) {
  const { engine } = session
  session.react(async () => {
    const { status, pauseCause } = engine.snapshot
    // While it connects again it is not over: the next check, or the service, will say so anew.
    const canPause = status === 'running' || status === 'paused'
    if (!canPause || pauseCause === 'sessionDurationLimit') return
    session.log('durationLimitReached', {
      durationLimitMs: session.options.durationLimitMs,
      translationElapsedMs: Math.round(session.translationTime.elapsed),
    })
    if (status === 'running') await pauseSession(session, 'sessionDurationLimit')
    else engine.setStatus('paused', 'sessionDurationLimit')
  })
}
