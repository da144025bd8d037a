import { shallowRef } from 'vue'
import { useLatestOnly } from '../../foundation/latest-only'
import { useUserStore } from '../../foundation/user-store'
import { checkHardWareFirmwareVersion, type FirmwareUpdateInfo } from '../devices/api'
import type { HeadsetState } from './headset-state'

/** Asks the service whether the connected earbuds need an update: once for each version of each pair. */
export function useFirmwareCheck({ known }: HeadsetState) {
  const user = useUserStore()
  const checks = useLatestOnly()
  const firmwareUpdateInfo = shallowRef<FirmwareUpdateInfo>()
  let lastKey: string | undefined

  async function check() {
    const info = known.deviceInfo.value
    // The service answers nobody who isn't signed in.
    if (!known.isConnected.value || !info || !user.isLoggedIn) return
    const deviceId = info.caseSerialNumber
    const version = info.firmwareVersion || info.leftVersion || info.rightVersion
    if (!deviceId || !version) return
    const key = `${deviceId}:${version}`
    if (key === lastKey) return
    lastKey = key
    const turn = checks.begin()
    try {
      const answer = await checkHardWareFirmwareVersion(deviceId, version)
      if (turn.isLatest && known.isConnected.value) firmwareUpdateInfo.value = answer ?? undefined
    } catch (error) {
      console.warn('[HeadsetStore] firmware check failed:', error)
    }
  }

  function forget() {
    checks.cancel()
    lastKey = undefined
    firmwareUpdateInfo.value = undefined
  }

  return { firmwareUpdateInfo, check, forget }
}
