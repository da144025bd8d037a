import { readFileSync } from 'node:fs'
import type { NativeImage } from 'electron'
import { PNG } from 'pngjs'
import { offered } from './not-offered'
import { encodePng } from './png'

interface Representation {
  scaleFactor?: number
  buffer?: Buffer
  dataURL?: string
}

function decode(file: Buffer) {
  try {
    return PNG.sync.read(file)
  } catch {
    return undefined
  }
}

function fromDataUrl(url: string) {
  return Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
}

/** One number for each pixel. */
export function pixelsOf({ data, width, height }: PNG) {
  return new Uint32Array(data.buffer, data.byteOffset, width * height)
}

/** A picture, sharp at one or more scale factors. The layer reads PNG only; others stay empty. */
export class HostNativeImage {
  readonly #pictures = new Map<number, PNG>()

  constructor(picture?: PNG, scaleFactor = 1) {
    if (picture) this.#pictures.set(scaleFactor, picture)
  }

  /** The picture that fits a scale factor best. */
  #at(scaleFactor = 1) {
    const scales = this.getScaleFactors()
    const fitting = scales.find(scale => scale >= scaleFactor) ?? scales.at(-1)
    return fitting === undefined
      ? undefined
      : { scale: fitting, picture: this.#pictures.get(fitting)! }
  }

  addRepresentation({ scaleFactor = 1, buffer, dataURL }: Representation) {
    const picture = decode(buffer ?? fromDataUrl(dataURL ?? ''))
    if (picture) this.#pictures.set(scaleFactor, picture)
  }

  getScaleFactors() {
    return [...this.#pictures.keys()].sort((a, b) => a - b)
  }

  isEmpty() {
    return this.#pictures.size === 0
  }

  /** Nothing here draws it in other colours. */
  setTemplateImage() {}

  toPNG({ scaleFactor = 1 } = {}) {
    const found = this.#at(scaleFactor)
    return found ? encodePng(found.picture) : Buffer.alloc(0)
  }

  toDataURL(options?: { scaleFactor?: number }) {
    return `data:image/png;base64,${this.toPNG(options).toString('base64')}`
  }

  resize({ width, height }: { width?: number; height?: number }) {
    const picture = this.#at()?.picture
    if (!picture) return new HostNativeImage()
    const ratio = picture.width / picture.height
    const scaled = new PNG({
      width: Math.round(width ?? (height ?? picture.height) * ratio),
      height: Math.round(height ?? (width ?? picture.width) / ratio),
    })
    const from = pixelsOf(picture)
    const to = pixelsOf(scaled)
    for (let y = 0; y < scaled.height; y++) {
      const line = Math.floor(((y + 0.5) * picture.height) / scaled.height) * picture.width
      for (let x = 0; x < scaled.width; x++) {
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
  createFromBuffer: (buffer: Buffer, { scaleFactor = 1 } = {}) =>
    new HostNativeImage(decode(buffer), scaleFactor),
  createFromPath(path: string) {
    try {
      return new HostNativeImage(decode(readFileSync(path)))
    } catch {
      return new HostNativeImage()
    }
  },
})
