import { BYTES_PER_SECOND } from '../../native/stand-ins/recording'

/** The recorder's stand-in captures a recording in pieces of this size. */
export const PIECE = 1280
const DURATION = (PIECE / BYTES_PER_SECOND) * 1000

const known = new Map<() => Buffer, Map<string, number>>()

const SEVERAL = -1

/** The number of each piece of the recording. Pieces of silence are alike and tell nothing. */
function placesOfPieces(recording: () => Buffer) {
  const before = known.get(recording)
  if (before) return before
  const places = new Map<string, number>()
  const sound = recording()
  for (let start = 0; start + PIECE <= sound.length; start += PIECE) {
    const piece = sound.subarray(start, start + PIECE)
    const key = piece.toString('latin1')
    places.set(key, places.has(key) || isSilent(piece) ? SEVERAL : start / PIECE)
  }
  known.set(recording, places)
  return places
}

/** Knows a recording when it hears it, wherever it begins. */
export class RecordingFinder {
  /** The number of the piece that was heard last; absent while something else sounds. */
  private last: number | undefined

  constructor(private readonly recording: () => Buffer) {}

  /** The moment of the recording at which the piece ends. */
  find(pcm: Buffer) {
    const found = placesOfPieces(this.recording).get(pcm.toString('latin1'))
    const isVague = found === SEVERAL || isSilent(pcm)
    const follows = this.last === undefined ? undefined : this.last + 1
    this.last = isVague ? follows : found
    return this.last === undefined ? undefined : (this.last + 1) * DURATION
  }
}

const isSilent = (pcm: Buffer) => pcm.every(byte => byte === 0)
