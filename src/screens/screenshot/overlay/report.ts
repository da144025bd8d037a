import { reporter } from '../../foundation/reporter'

/** Tells the collector what the user did with a translated screenshot. */
export const reportScreenshot = reporter('O001')
