/** The sound that the computer "hears": the recording of a meeting over and over, at its own pace. */
import { BYTES_PER_SECOND, meetingSound } from '../meeting'

const CHUNK_MILLISECONDS = 40
export const CHUNK = (BYTES_PER_SECOND * CHUNK_MILLISECONDS) / 1000
const SILENCE_BETWEEN = 2 * BYTES_PER_SECOND

let timer: NodeJS.Timeout | undefined
let position = 0

/** Goes on where the last capture ended. */
export function startSound(deliver: (pcm: Buffer) => void) {
  stopSound()
  const begin = performance.now()
  let delivered = 0
  timer = setInterval(() => {
    const due = Math.floor((performance.now() - begin) / CHUNK_MILLISECONDS)
    while (timer && delivered < due) {
      delivered += 1
      deliver(nextChunk())
    }
  }, CHUNK_MILLISECONDS)
}

export function stopSound() {
  clearInterval(timer)
  timer = undefined
}

function nextChunk() {
  const sound = meetingSound()
  const chunk = Buffer.alloc(CHUNK)
  chunk.set(sound.subarray(position, position + CHUNK))
  position += CHUNK
  if (position >= sound.length + SILENCE_BETWEEN) position = 0
  return chunk
}
