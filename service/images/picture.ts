import { PNG } from 'pngjs'
import { INVALID } from '../platform/envelope'
import { Refusal } from '../reply'

/** Read so that the picture's own colours stay to be told apart. */
const TINT = [230, 240, 255]
const STRENGTH = 0.75

export function readPicture(bytes: Buffer) {
  try {
    return PNG.sync.read(bytes)
  } catch {
    throw new Refusal(INVALID, 'The picture can not be read')
  }
}

/** The picture, faded into the background of its translation. */
export function translatedPicture(original: PNG) {
  const { width, height } = original
  const picture = new PNG({ width, height })
  for (let index = 0; index < picture.data.length; index++) {
    const channel = index % 4
    const color = original.data[index]!
    picture.data[index] =
      channel === 3 ? 255 : Math.round(color * (1 - STRENGTH) + TINT[channel]! * STRENGTH)
  }
  return PNG.sync.write(picture)
}
