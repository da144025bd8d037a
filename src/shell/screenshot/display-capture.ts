/** Pictures of what the displays show at this moment. */
import { type Display, desktopCapturer, screen, systemPreferences } from 'electron'
import { isMac } from '../system'
import { wait } from '../waiting'

const ANSWER_LIMIT = 10_000

export interface CapturedDisplay {
  dataUrl: string
  /** In physical pixels. */
  width: number
  height: number
  display: Display
}

/** Fails when the system doesn't answer: until then nobody could capture again. */
export function captureAllDisplays() {
  const tooLate = wait(ANSWER_LIMIT).then(() => {
    throw new Error('[screenshot] the displays were not captured in time')
  })
  return Promise.race([Promise.all(screen.getAllDisplays().map(captureDisplay)), tooLate])
}

async function captureDisplay(display: Display, place: number): Promise<CapturedDisplay> {
  const { id, bounds, size, scaleFactor } = display
  if (isMac) {
    const status = systemPreferences.getMediaAccessStatus('screen')
    console.log('[screenshot/capture] macOS screen permission status:', status)
    console.log('[screenshot/capture] target display:', { id, bounds, size, scaleFactor })
  }
  const width = Math.floor(size.width * scaleFactor)
  const height = Math.floor(size.height * scaleFactor)
  const sources = await desktopCapturer.getSources({
    types: ['screen'],
    thumbnailSize: { width, height },
  })
  // Where the system doesn't name the displays, their order is all there is to go by.
  const isNamed = sources.some(source => source.display_id !== '')
  const source =
    sources.find((source, index) =>
      isNamed ? Number(source.display_id) === id : index === place,
    ) ?? sources[0]
  if (!source) throw new Error('[screenshot] no display source available')
  if (source.thumbnail.isEmpty()) {
    console.error(
      '[screenshot/capture] ⚠ matched thumbnail is EMPTY — 屏幕录制权限可能被拒绝或 TCC 缓存陈旧',
    )
  }
  return { dataUrl: source.thumbnail.toDataURL(), width, height, display }
}
