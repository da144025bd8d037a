/*
 * Runs the endless sound on fake timers and compares what was delivered with the recording itself.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { BYTES_PER_SECOND, meetingSound } from '../meeting'
import { startSound, stopSound } from './sound'

afterEach(() => {
  // The interval belongs to the fake timers, so it is cleared before the real ones return.
  stopSound()
  vi.useRealTimers()
})

it('begins the meeting anew after a silence', () => {
  vi.useFakeTimers()
  const chunks: Buffer[] = []
  startSound(meetingSound, chunk => chunks.push(chunk))
  const meeting = meetingSound()
  // Four extra seconds cover the two of silence and the first second of the next round.
  vi.advanceTimersByTime((meeting.length / BYTES_PER_SECOND + 4) * 1000)
  const heard = Buffer.concat(chunks)
  expect(heard.subarray(0, meeting.length).equals(meeting)).toBe(true)
  expect(heard.includes(meeting.subarray(0, BYTES_PER_SECOND), meeting.length)).toBe(true)
})
