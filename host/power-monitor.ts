import { emitterOf } from './not-offered'

/** The layer hears nothing from the system; tests send it to sleep and wake it. */
export const powerMonitor = new (class extends emitterOf('powerMonitor') {
  isOnBatteryPower() {
    return false
  }

  getSystemIdleTime() {
    return 0
  }
})()
