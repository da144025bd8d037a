import { initCollector, setCollectorDuid } from './analytics'
import { desktopBridge } from './bridge'

/** Analytics wait until the window has settled. */
const DELAY = 1000

export function startAnalyticsSoon() {
  setTimeout(async () => {
    initCollector()
    const machineId = await desktopBridge?.app.getMachineId().catch(() => null)
    console.log('设备唯一标识:', machineId)
    if (machineId) setCollectorDuid(machineId)
  }, DELAY)
}
