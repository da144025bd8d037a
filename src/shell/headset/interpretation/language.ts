/** Another pair of languages, also in mid-sentence: both routes begin anew and go on with their records. */
import type { AiSimulCommandResult, AiSimulLanguageUpdate } from '../../bridge/contract'
import {
  closeClients,
  connectClientPair,
  createClients,
  finishClients,
  protocolOf,
} from './connections'
import type { Engine } from './engine'
import { startGreeting } from './greeting'
import { SIDES } from './protocol'
import { silenceRecorder } from './recorder'
import type { Session } from './session'
import { normalizeError, recoverableError } from './session-error'

/** To be called from within a step of the chain. */
export async function updateLanguage(
  engine: Engine,
  update: AiSimulLanguageUpdate,
): Promise<AiSimulCommandResult> {
  const { session, snapshot } = engine
  // A session that is starting, resuming or reconnecting is refused too: its routes are just being
  // made and can't be exchanged.
  if (!session || !['running', 'paused'].includes(snapshot.status))
    return engine.invalidState('updateLanguage')
  const { sourceLang, targetLang } = update
  if (!sourceLang || !targetLang || sourceLang === targetLang) {
    const message = 'A valid language pair is required'
    return engine.failure(recoverableError('invalidArgument', message))
  }
  // Only the pair is compared, so the same languages with another voice or greeting count as done
  // and change nothing.
  const previous = languagesOf(session)
  if (previous.sourceLang === sourceLang && previous.targetLang === targetLang)
    return engine.success()

  const next = { sourceLang, targetLang }
  engine.log(session, 'languageUpdateRequested', { status: snapshot.status, previous, next })
  // A paused session needs no new connections here: resumeSession creates its clients from the
  // session, which by then holds the new pair.
  if (snapshot.status === 'paused') {
    setLanguages(session, update)
    engine.emitStatus()
    engine.log(session, 'languageUpdateCompleted', { ...next, appliedWhilePaused: true })
    return engine.success()
  }

  // The copy is needed for the way back: setLanguages writes into options.voice in place, so a
  // mere reference would already hold the new voices when the catch restores the old ones.
  const { voice, greeting } = structuredClone(session.options)
  try {
    await restartRoutes(engine, session, update)
  } catch (failure) {
    closeClients(session)
    // The windows go back to the pair that they showed before, and so does the session.
    setLanguages(session, { ...previous, voice, greeting })
    // If the headset refuses, silenceRecorder plans another try that acts only on a paused
    // session, which the status set below provides.
    await silenceRecorder(engine, session)
    const error = normalizeError(failure, true)
    engine.log(session, 'languageUpdateFailed', { code: error.code, message: error.message })
    engine.setStatus('paused', 'networkError')
    engine.raise(error)
    return engine.failure(error)
  }
  engine.log(session, 'languageUpdateCompleted', { ...next, appliedWhilePaused: false })
  return engine.success()
}

/**
 * The old routes are ended, and the transcripts cut and published, before the languages change. A
 * throw at any step lands in the catch of updateLanguage, which restores the old pair and leaves
 * the session paused.
 */
async function restartRoutes(engine: Engine, session: Session, update: AiSimulLanguageUpdate) {
  const { playback, options } = session
  engine.setStatus('reconnecting')
  session.greeting?.cancel()
  engine.closeGates(session)
  await playback.stopAll()
  const { completed } = await finishClients(session, false)
  closeClients(session)
  // Both routes must confirm their end: if one of the two does, 1 < 2 gives up the switch. A
  // reconnect ignores this count.
  if (completed < SIDES.length)
    throw new Error('AI simul language switch did not complete on both routes')
  engine.transcripts.forceSegmentation(session.routes)
  engine.publisher.publish(true)

  setLanguages(session, update)
  const protocol = protocolOf(session)
  createClients(engine, session, protocol)
  await connectClientPair(session)
  // A cancellation may arrive while the routes connect, so it is checked before playback starts
  // and the gate opens.
  if (session.cancelRequested) throw new Error('AI simul language switch was cancelled')
  await playback.startRequired(options.listening)
  engine.openMediaGate(session)
  // The earbuds have gone on recording; the time of the switch doesn't count.
  session.recorderTime.start()
  engine.setStatus('running')
  startGreeting(engine, session, protocol)
}

const languagesOf = ({ options: { sourceLang, targetLang } }: Session) => ({
  sourceLang,
  targetLang,
})

/**
 * The routes mirror each other: with source A and target B, remote goes from A to B and local from
 * B to A. Each takes the voice settings of the language that it translates into.
 */
function setLanguages({ options, routes }: Session, update: AiSimulLanguageUpdate) {
  const { sourceLang, targetLang, voice, greeting } = update
  const { sourceLanguage, targetLanguage } = structuredClone(voice)
  Object.assign(options, { sourceLang, targetLang })
  Object.assign(options.voice, { sourceLanguage, targetLanguage })
  // Without a greeting in the update the present one stays. A text of spaces only is trimmed to
  // nothing and becomes undefined.
  if (greeting) {
    options.greeting = {
      enabled: greeting.enabled,
      text: greeting.text?.trim() || undefined,
      localText: greeting.localText?.trim() || undefined,
    }
  }
  Object.assign(routes.local, {
    sourceLang: targetLang,
    targetLang: sourceLang,
    ...sourceLanguage,
  })
  Object.assign(routes.remote, { sourceLang, targetLang, ...targetLanguage })
}
