import { PNG } from 'pngjs'
import { INVALID, Refusal } from '../reply'
import { drawText } from './lettering'

const TINT = [230, 240, 255]
/** Leaves enough of the picture to tell one region from another. */
const STRENGTH = 0.85

export function readPicture(bytes: Buffer) {
  try {
    return PNG.sync.read(bytes)
  } catch {
    throw new Refusal(INVALID, 'The picture can not be read')
  }
}

/** The picture, faded into the background of its translation. */
export async function translatedPicture(original: PNG, translation: string) {
  const { width, height } = original
  const picture = new PNG({ width, height })
  for (let index = 0; index < picture.data.length; index++) {
    const channel = index % 4
    const color = original.data[index]!
    picture.data[index] =
      channel === 3 ? 255 : Math.round(color * (1 - STRENGTH) + TINT[channel]! * STRENGTH)
  }
  await drawText(picture, translation)
  return PNG.sync.write(picture)
}
