import type { Rectangle } from 'electron'
import { PlainSurface } from './plain'
import type { ReportState, Surface } from './surface'

export function createSurface(bounds: Rectangle, report: ReportState): Surface {
  return new PlainSurface(bounds, report)
}
