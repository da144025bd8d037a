import { emitterOf } from './not-offered'

/** The layer hears nothing from the system; tests send it to sleep and wake it. */
export const powerMonitor = new (emitterOf('powerMonitor'))()
