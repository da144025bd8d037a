/*
 * Pairs the meeting's transcript with its sound, decoded at the first call and then kept.
 */
import { recording, type Sentence } from '../recording'
import transcript from './transcript.json'

export { BYTES_PER_SECOND, type Sentence } from '../recording'

export const meetingTranscript: readonly Sentence[] = transcript
export const meetingSound = recording('meeting/speech.opus')
