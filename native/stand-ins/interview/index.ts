/*
 * Pairs the interview's transcript with a function that decodes its sound when first called.
 */
import { recording, type Sentence } from '../recording'
import transcript from './transcript.json'

export const interviewTranscript: readonly Sentence[] = transcript
export const interviewSound = recording('interview/speech.opus')
