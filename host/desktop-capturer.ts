/*
 * Offers the screens as capture sources. The pixels of each display are read from the desktop,
 * turned into an opaque picture with red first, and wrapped in a source whose thumbnail keeps the
 * proportions of the display. A display that can't be read adds no source to the list.
 */
import type { DesktopCapturer, Display, SourcesOptions } from 'electron'
import { PNG } from 'pngjs'
import { readPixels } from './desktop'
import { HostNativeImage, pixelsOf } from './native-image'
import { offered } from './not-offered'
import { screen } from './screen'

const OPAQUE = 0xff000000

/** X has blue first and nothing where the opacity belongs. */
function toPicture({ bounds: { width, height } }: Display, pixels: Buffer) {
  const picture = new PNG({ width, height })
  pixels.copy(picture.data)
  // The loop changes `colors` but `picture` is what goes on, so both must share their memory.
  const colors = pixelsOf(picture)
  for (let index = 0; index < colors.length; index++) {
    const color = colors[index]!
    // 0x00112233 becomes 0xff332211: green stays, red and blue change places.
    colors[index] =
      OPAQUE | (color & 0x00ff00) | ((color & 0x0000ff) << 16) | ((color >> 16) & 0x0000ff)
  }
  return new HostNativeImage(picture)
}

async function capture(display: Display, { width, height }: { width: number; height: number }) {
  const pixels = await readPixels(display.bounds)
  if (!pixels) return []
  const picture = toPicture(display, pixels)
  const { bounds } = display
  // The smaller ratio makes both sides fit: 1920×1080 within 150×150 gives 0.078125, hence 150×84.
  const scale = Math.min(width / bounds.width, height / bounds.height)
  return [
    {
      id: `screen:${display.id}:0`,
      name: display.label,
      display_id: String(display.id),
      appIcon: null,
      /** Made when it is looked at: who asks for one display gets all of them. */
      get thumbnail() {
        if (scale === 1) return picture
        return picture.resize({
          width: Math.floor(bounds.width * scale),
          height: Math.floor(bounds.height * scale),
        })
      },
    },
  ]
}

/** Knows the screens only, and those only where there is an X server. */
export const desktopCapturer = offered('desktopCapturer', {
  async getSources({ types, thumbnailSize = { width: 150, height: 150 } }: SourcesOptions) {
    if (!types.includes('screen')) return []
    const displays = screen.getAllDisplays()
    const sources = await Promise.all(displays.map(display => capture(display, thumbnailSize)))
    return sources.flat()
  },
})

type Parameter = Parameters<DesktopCapturer['getSources']>
// Does nothing at run time; type checking fails here when the parameters no longer fit Electron's.
true satisfies Parameters<typeof desktopCapturer.getSources> extends Parameter ? true : never
