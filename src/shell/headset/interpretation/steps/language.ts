/** Another pair of languages, also in mid-sentence: both routes begin anew and go on with their records. */
import type { AiSimulCommandResult, AiSimulLanguageUpdate } from '../../../bridge/contract'
import { SIDES } from '../route/protocol'
import type { Session } from '../session'
import { normalizeError, recoverableError } from '../session-error'
import { closeClients, connectClientPair, finishClients } from './connections'
import { startGreeting } from './greeting'
import { silenceRecorder } from './recorder'

/** To be called from within a step of the chain. */
export async function updateLanguage(
  session: Session,
  update: AiSimulLanguageUpdate,
): Promise<AiSimulCommandResult> {
  const { engine, options } = session
  const { status } = engine.snapshot
  const { sourceLang, targetLang } = update
  if (!sourceLang || !targetLang || sourceLang === targetLang) {
    const message = 'A valid language pair is required'
    return engine.failure(recoverableError('invalidArgument', message))
  }
  const previous = { sourceLang: options.sourceLang, targetLang: options.targetLang }
  if (previous.sourceLang === sourceLang && previous.targetLang === targetLang)
    return engine.success()

  const next = { sourceLang, targetLang }
  const appliedWhilePaused = status === 'paused'
  session.log('languageUpdateRequested', { status, previous, next })
  try {
    if (!appliedWhilePaused) await endRoutes(session)
    session.options = {
      ...options,
      ...next,
      voice: { ...options.voice, ...update.voice },
      greeting: update.greeting ?? options.greeting,
    }
    if (appliedWhilePaused) engine.emitStatus()
    else await beginRoutes(session)
  } catch (failure) {
    closeClients(session)
    // A stop that was asked for meanwhile follows.
    if (session.cancelRequested) return engine.success()
    // The windows go back to the pair that they showed before, and so does the session.
    session.options = options
    await silenceRecorder(session)
    const error = normalizeError(failure, true)
    session.log('languageUpdateFailed', { code: error.code, message: error.message })
    engine.setStatus('paused', 'networkError')
    engine.raise(error)
    return engine.failure(error)
  }
  session.log('languageUpdateCompleted', { ...next, appliedWhilePaused })
  return engine.success()
}

async function endRoutes(session: Session) {
  const { engine } = session
  engine.setStatus('reconnecting')
  session.greeting?.cancel()
  session.closeGates()
  await session.playback.stopAll()
  const { completed } = await finishClients(session, false)
  closeClients(session)
  if (completed < SIDES.length)
    throw new Error('AI simul language switch did not complete on both routes')
  engine.transcripts.forceSegmentation(session.routes)
  engine.publisher.publish(true)
}

async function beginRoutes(session: Session) {
  await connectClientPair(session)
  if (session.cancelRequested) throw new Error('AI simul language switch was cancelled')
  await session.playback.startRequired(session.options.listening)
  session.openMediaGate()
  // The earbuds have gone on recording; the time of the switch doesn't count.
  session.recorderTime.start()
  session.engine.setStatus('running')
  startGreeting(session)
}
