import { shallowRef } from 'vue'
import type { OverlayInitPayload, Rectangle } from '@/shell/bridge/contract'

/** The region could not be cut out, so nobody was asked to translate it. */
export class CaptureError extends Error {}

/** The frozen picture of the display, from which regions are cut at its full resolution. */
export function useCapture() {
  const backgroundImage = shallowRef<HTMLImageElement>()
  let scaleFactor = 1
  let decoding: Promise<void> | undefined

  async function setBackground(capture: Pick<OverlayInitPayload, 'imageDataUrl' | 'scaleFactor'>) {
    scaleFactor = capture.scaleFactor || 1
    const image = new Image()
    image.src = capture.imageDataUrl
    decoding = image.decode()
    try {
      await decoding
    } catch (cause) {
      throw new CaptureError('[overlay] background image load failed', { cause })
    }
    backgroundImage.value = image
  }

  /** Gives the region as a PNG data URL; what lies beyond the display stays transparent. */
  async function cropSelection({ x, y, width, height }: Rectangle) {
    // Whoever is quick chooses a region before its picture is there.
    await decoding?.catch(() => {})
    if (!backgroundImage.value) throw new CaptureError('[overlay] background not loaded')
    const canvas = document.createElement('canvas')
    canvas.width = Math.floor(width * scaleFactor)
    canvas.height = Math.floor(height * scaleFactor)
    const context = canvas.getContext('2d')
    if (!context) throw new CaptureError('[overlay] canvas 2d context unavailable')
    context.drawImage(
      backgroundImage.value,
      -Math.floor(x * scaleFactor),
      -Math.floor(y * scaleFactor),
    )
    const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'))
    if (!blob) throw new CaptureError('[overlay] toBlob failed')
    return readDataUrl(blob)
  }

  return { backgroundImage, setBackground, cropSelection }
}

export type Capture = ReturnType<typeof useCapture>

function readDataUrl(blob: Blob) {
  return new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () =>
      reject(new CaptureError('[overlay] read blob failed', { cause: reader.error }))
    reader.readAsDataURL(blob)
  })
}
