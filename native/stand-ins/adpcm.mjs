/** WAV files of IMA ADPCM: mono sound at 16 kHz with four bits a sample. */

export const SAMPLE_RATE = 16_000

const HEAD = 60
const BLOCK = 1024
const SAMPLES_PER_BLOCK = (BLOCK - 4) * 2 + 1

/** Each step is a tenth larger than the one before. */
const STEPS = [
  7, 8, 9, 10, 11, 12, 13, 14, 16, 17, 19, 21, 23, 25, 28, 31, 34, 37, 41, 45, 50, 55, 60, 66, 73,
  80, 88, 97, 107, 118, 130, 143, 157, 173, 190, 209, 230, 253, 279, 307, 337, 371, 408, 449, 494,
  544, 598, 658, 724, 796, 876, 963, 1060, 1166, 1282, 1411, 1552, 1707, 1878, 2066, 2272, 2499,
  2749, 3024, 3327, 3660, 4026, 4428, 4871, 5358, 5894, 6484, 7132, 7845, 8630, 9493, 10442, 11487,
  12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767,
]
const STEP_CHANGES = [-1, -1, -1, -1, 2, 4, 6, 8]

/** What both sides know of the sound so far: the last sample and the size of the next step. */
class Predictor {
  /**
   * @param {number} sample
   * @param {number} index
   */
  constructor(sample, index) {
    this.sample = sample
    this.index = index
  }

  /** @param {number} code */
  follow(code) {
    const size = code & 7
    const change = ((2 * size + 1) * this.step) >> 3
    this.sample = limit(this.sample + (code & 8 ? -change : change), -32768, 32767)
    this.index = limit(this.index + (STEP_CHANGES[size] ?? 0), 0, STEPS.length - 1)
    return this.sample
  }

  get step() {
    return STEPS[this.index] ?? 0
  }
}

/** @param {Int16Array} sound */
export function compress(sound) {
  const count = Math.ceil(sound.length / SAMPLES_PER_BLOCK)
  const samples = new Int16Array(count * SAMPLES_PER_BLOCK)
  samples.set(sound)
  const file = Buffer.alloc(HEAD + count * BLOCK)
  writeHead(file, sound.length)

  let index = 0
  for (let number = 0; number < count; number++) {
    const block = file.subarray(HEAD + number * BLOCK)
    const start = number * SAMPLES_PER_BLOCK
    const predictor = new Predictor(samples[start] ?? 0, index)
    block.writeInt16LE(predictor.sample, 0)
    block[2] = index
    for (let n = 1; n < SAMPLES_PER_BLOCK; n++) {
      const difference = (samples[start + n] ?? 0) - predictor.sample
      const size = Math.min(7, Math.floor((Math.abs(difference) * 4) / predictor.step))
      const code = size | (difference < 0 ? 8 : 0)
      predictor.follow(code)
      const at = 4 + ((n - 1) >> 1)
      block[at] = (block[at] ?? 0) | (n % 2 ? code : code << 4)
    }
    index = predictor.index
  }
  return file
}

/** @param {Buffer} file */
export function decompress(file) {
  const sound = new Int16Array(file.readUInt32LE(48))
  for (let start = 0; start < sound.length; start += SAMPLES_PER_BLOCK) {
    const block = file.subarray(HEAD + (start / SAMPLES_PER_BLOCK) * BLOCK)
    const predictor = new Predictor(block.readInt16LE(0), block[2] ?? 0)
    sound[start] = predictor.sample
    const end = Math.min(SAMPLES_PER_BLOCK, sound.length - start)
    for (let n = 1; n < end; n++) {
      const pair = block[4 + ((n - 1) >> 1)] ?? 0
      sound[start + n] = predictor.follow(n % 2 ? pair & 15 : pair >> 4)
    }
  }
  return sound
}

/**
 * @param {Buffer} file
 * @param {number} length
 */
function writeHead(file, length) {
  file.write('RIFF', 0)
  file.writeUInt32LE(file.length - 8, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(20, 16)
  file.writeUInt16LE(0x11, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(SAMPLE_RATE, 24)
  file.writeUInt32LE(Math.round((SAMPLE_RATE * BLOCK) / SAMPLES_PER_BLOCK), 28)
  file.writeUInt16LE(BLOCK, 32)
  file.writeUInt16LE(4, 34)
  file.writeUInt16LE(2, 36)
  file.writeUInt16LE(SAMPLES_PER_BLOCK, 38)
  file.write('fact', 40)
  file.writeUInt32LE(4, 44)
  file.writeUInt32LE(length, 48)
  file.write('data', 52)
  file.writeUInt32LE(file.length - HEAD, 56)
}

/**
 * @param {number} value
 * @param {number} least
 * @param {number} most
 */
const limit = (value, least, most) => Math.max(least, Math.min(most, value))
