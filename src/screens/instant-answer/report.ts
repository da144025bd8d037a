import { reporter } from '../foundation/reporter'

/** Tells the collector what the user did with the instant answers. */
export const reportTazu = reporter('N001')
