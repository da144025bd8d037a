/** What the service has understood, on its way to the transcript; and the end of a session that says nothing. */
import type { Engine } from './engine'
import type { AiSimulTranscriptUpdate } from './route-reply'
import type { Session } from './session'

export function takeTranscript(engine: Engine, session: Session, update: AiSimulTranscriptUpdate) {
  const { side, type, text, final, segmentStart } = update
  if (!engine.isCurrent(session) || !engine.transcripts.ingest(update, session.routes[side])) return
  if (type === 'its') session.playback.meetTranslation(side)
  if (text.trim()) clearTimeout(session.noContentTimer)
  engine.publisher.publish(final || segmentStart)
}
