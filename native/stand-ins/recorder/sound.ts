/** The sound that the computer "hears": a recording over and over, at its own pace. */
import { BYTES_PER_SECOND } from '../recording'

const CHUNK_MILLISECONDS = 40
export const CHUNK = (BYTES_PER_SECOND * CHUNK_MILLISECONDS) / 1000
const SILENCE_BETWEEN = 2 * BYTES_PER_SECOND

let timer: NodeJS.Timeout | undefined
const positions = new Map<() => Buffer, number>()

/** Goes on where the last capture of the same recording ended. */
export function startSound(recording: () => Buffer, deliver: (pcm: Buffer) => void) {
  stopSound()
  const begin = performance.now()
  let delivered = 0
  timer = setInterval(() => {
    const due = Math.floor((performance.now() - begin) / CHUNK_MILLISECONDS)
    while (timer && delivered < due) {
      delivered += 1
      deliver(nextChunk(recording))
    }
  }, CHUNK_MILLISECONDS)
}

export function stopSound() {
  clearInterval(timer)
  timer = undefined
}

function nextChunk(recording: () => Buffer) {
  const sound = recording()
  const position = positions.get(recording) ?? 0
  const chunk = Buffer.alloc(CHUNK)
  chunk.set(sound.subarray(position, position + CHUNK))
  const next = position + CHUNK
  positions.set(recording, next < sound.length + SILENCE_BETWEEN ? next : 0)
  return chunk
}
