import type { Session } from '../cdp'
import { type Area, visibleAreas } from './shape'

/** In pixels: what is larger takes noticeably long to measure. */
const LARGE = 400_000
/** How long a large page may take to settle at a new size; it keeps its outline from then on. */
const SETTLING = 2000
/** The part of a window that its page fills once it is complete. */
const COMPLETE = 0.9

/** What a transparent page paints of its window. */
export class Outline {
  readonly #session: Session
  /** Nothing while the page fills all of the window. */
  areas: Area[] | undefined
  #size = ''
  #resizedAt = 0
  #coverage = 0
  #state: 'idle' | 'measuring' | 'outdated' = 'idle'

  constructor(session: Session) {
    this.#session = session
  }

  /** Answers whether the window has a new size, for which the outline is not known yet. */
  resize(width: number, height: number) {
    const size = `${width}x${height}`
    if (size === this.#size) return false
    this.#size = size
    this.#resizedAt = performance.now()
    this.areas = undefined
    return true
  }

  /** Measures the page as it looks now, unless nothing new is to be expected. */
  async measure(): Promise<void> {
    const [width = 0, height = 0] = this.#size.split('x').map(Number)
    const isSettled = this.#coverage > COMPLETE && performance.now() - this.#resizedAt > SETTLING
    if (isSettled && width * height > LARGE) return
    if (this.#state !== 'idle') {
      this.#state = 'outdated'
      return
    }
    this.#state = 'measuring'
    try {
      await this.#look(width * height)
    } finally {
      // A change during the measurement counts as well.
      const isOutdated = (this.#state as string) === 'outdated'
      this.#state = 'idle'
      if (isOutdated) await this.measure()
    }
  }

  async #look(pixels: number) {
    const { data } = await this.#session.send('Page.captureScreenshot', { optimizeForSpeed: true })
    this.areas = visibleAreas(Buffer.from(data, 'base64'))
    const seen = this.areas?.reduce((sum, [, , width, height]) => sum + width * height, 0)
    this.#coverage = (seen ?? pixels) / pixels
  }
}
