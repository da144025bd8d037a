import { BYTES_PER_SECOND, meetingSound, meetingTranscript } from '../../native/stand-ins/meeting'

/** The recorder's stand-in captures the meeting in pieces of this size. */
const PIECE = 1280
const DURATION = (PIECE / BYTES_PER_SECOND) * 1000

let places: Map<string, number> | undefined

/** Where each piece of the recording ends, in milliseconds. Silent pieces are all alike and left out. */
function placesOfPieces() {
  if (places) return places
  places = new Map()
  const sound = meetingSound()
  for (let start = 0; start + PIECE <= sound.length; start += PIECE) {
    const piece = sound.subarray(start, start + PIECE)
    if (!isSilent(piece)) places.set(piece.toString('latin1'), start / PIECE)
  }
  return places
}

/** Knows the recording of the meeting when it hears it, wherever it begins. */
export class MeetingFinder {
  /** The number of the piece that was heard last; absent while something else sounds. */
  private last: number | undefined

  /** The moment of the meeting at which the piece ends. */
  find(pcm: Buffer) {
    const found = placesOfPieces().get(pcm.toString('latin1'))
    const follows = this.last !== undefined && isSilent(pcm) ? this.last + 1 : undefined
    this.last = found ?? follows
    return this.last === undefined ? undefined : (this.last + 1) * DURATION
  }
}

const isSilent = (pcm: Buffer) => pcm.every(byte => byte === 0)

export { meetingTranscript }
