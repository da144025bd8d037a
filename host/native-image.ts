/*
 * Holds pictures as decoded PNG pixels and gives them back as PNG bytes, a data URL or a scaled
 * copy. Input that can't be read or decoded becomes an empty picture instead of an error, so
 * callers find out through isEmpty. The type check near the end compares the class with Electron's
 * own at compile time.
 */
import { readFileSync } from 'node:fs'
import type { NativeImage } from 'electron'
import { PNG } from 'pngjs'
import { offered } from './not-offered'
import { encodePng } from './png'

function decode(file: Buffer) {
  try {
    return PNG.sync.read(file)
  } catch {
    return undefined
  }
}

/** One number for each pixel. */
export function pixelsOf({ data, width, height }: PNG) {
  // A view on the same memory, not a copy, so writing to it changes the picture. Four bytes make
  // one number, and the typed array throws if byteOffset isn't a multiple of four.
  return new Uint32Array(data.buffer, data.byteOffset, width * height)
}

/** A picture. The layer reads PNG only; others stay empty. */
export class HostNativeImage {
  #picture: PNG | undefined

  constructor(picture?: PNG) {
    this.#picture = picture
  }

  /** Keeps the first one, since nothing here draws it at another scale factor. */
  addRepresentation({ buffer }: { buffer: Buffer }) {
    this.#picture ??= decode(buffer)
  }

  isEmpty() {
    return !this.#picture
  }

  /** Nothing here draws it in other colours. */
  setTemplateImage() {}

  toPNG() {
    return this.#picture ? encodePng(this.#picture) : Buffer.alloc(0)
  }

  toDataURL() {
    return `data:image/png;base64,${this.toPNG().toString('base64')}`
  }

  resize({ width, height }: { width?: number; height?: number }) {
    const picture = this.#picture
    if (!picture) return new HostNativeImage()
    const ratio = picture.width / picture.height
    // A missing side follows from the ratio: 200 by 100 asked for width 50 gives height 50 / 2 =
    // 25. With neither side given, the size stays.
    const scaled = new PNG({
      width: Math.round(width ?? (height ?? picture.height) * ratio),
      height: Math.round(height ?? (width ?? picture.width) / ratio),
    })
    const from = pixelsOf(picture)
    const to = pixelsOf(scaled)
    for (let y = 0; y < scaled.height; y++) {
      const line = Math.floor(((y + 0.5) * picture.height) / scaled.height) * picture.width
      for (let x = 0; x < scaled.width; x++) {
        // Takes the source pixel under the middle of the target pixel: from 4 wide to 2, x 0 and 1
        // read columns 1 and 3.
        const fromX = Math.floor(((x + 0.5) * picture.width) / scaled.width)
        to[y * scaled.width + x] = from[line + fromX]!
      }
    }
    return new HostNativeImage(scaled)
  }
}

type Used = Exclude<keyof HostNativeImage & keyof NativeImage, 'resize'>
type Matches = HostNativeImage extends Pick<NativeImage, Used> ? true : never
true satisfies Matches
offered('NativeImage', HostNativeImage.prototype)

export const nativeImage = offered('nativeImage', {
  createEmpty: () => new HostNativeImage(),
  createFromBuffer: (buffer: Buffer) => new HostNativeImage(decode(buffer)),
  createFromPath(path: string) {
    try {
      return new HostNativeImage(decode(readFileSync(path)))
    } catch {
      return new HostNativeImage()
    }
  },
})
