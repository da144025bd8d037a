/** What each side hears can change at any time. */
import type { AiSimulCommandResult, AiSimulListening } from '../../../bridge/contract'
import { SIDES } from '../route/protocol'
import type { Session } from '../session'
import { normalizeError } from '../session-error'
import { isHeard } from '../sound/session-playback'

/** To be called from within a step of the chain. */
export async function updateListening(
  session: Session,
  next: AiSimulListening,
): Promise<AiSimulCommandResult> {
  const { engine, options } = session
  const { status } = engine.snapshot
  const previous = options.listening
  session.log('listeningUpdateRequested', { status, previous, next })
  // Outside 'running' there is no sound to change here: the choice is just stored, and goOn
  // applies it when the session goes on.
  if (status === 'running') {
    try {
      await apply(session, previous, next)
    } catch (failure) {
      const error = normalizeError(failure, true)
      session.log('listeningUpdateFailed', { code: error.code, message: error.message })
      // The stored options and the snapshot still hold the previous choice at this point, so
      // putting back the players is enough to undo a half-made change.
      await rollBack(session, previous, next)
      return engine.failure(error)
    }
  }
  session.options = { ...options, listening: next }
  engine.snapshot.listening = next
  engine.emitStatus()
  session.log('listeningUpdateCompleted', { listening: next })
  return engine.success()
}

/**
 * Compares what is heard, not the two settings themselves: where both let the same sides be heard,
 * this is empty and no player stops or starts.
 */
const changedSides = (previous: AiSimulListening, next: AiSimulListening) =>
  SIDES.filter(side => isHeard(side, previous) !== isHeard(side, next))

/**
 * Sides that change are stopped first, so the new setting is applied while they are silent; those
 * now heard start after it.
 */
async function apply({ playback }: Session, previous: AiSimulListening, next: AiSimulListening) {
  const changed = changedSides(previous, next)
  await Promise.all(changed.map(side => playback.stop(side, false)))
  await playback.applyListening(next)
  for (const side of changed) if (isHeard(side, next)) await playback.start(side)
}

/**
 * A failed apply may have got anywhere, so every changed side is set again, whether it was reached
 * or not. A failure in here is just logged, so that the caller still answers with the first error.
 */
async function rollBack(session: Session, previous: AiSimulListening, next: AiSimulListening) {
  const { playback } = session
  try {
    await playback.applyListening(previous)
    for (const side of changedSides(previous, next)) {
      if (isHeard(side, previous)) await playback.start(side)
      else await playback.stop(side, false)
    }
  } catch (failure) {
    const { code, message } = normalizeError(failure)
    session.log('listeningRollbackFailed', { code, message })
  }
}
