import { isDesktopApp } from '../../foundation/bridge'
import type { RecordDetail } from './detail-model'

const fixedWidths: Partial<Record<string, number>> = { ocr: 960, fyj_ocr: 960, doc: 1600 }

/** Pixels; a document needs more than the others. */
export function drawerWidth(
  { scene, type }: Pick<RecordDetail, 'scene' | 'type'>,
  windowWidth: number,
) {
  if (!isDesktopApp) {
    const width = type === 'PART' ? 720 : (fixedWidths[scene] ?? 720)
    return Math.min(width, windowWidth)
  }
  const [minimum, share] = scene === 'doc' ? [720, 0.7] : [600, 0.6]
  return Math.min(1200, Math.max(minimum, share * windowWidth), windowWidth)
}
