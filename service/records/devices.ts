import type { Endpoints } from '../endpoints'
import { filledText } from '../fields'
import { ok, Refusal } from '../reply'

export interface TranslatorDevice {
  productName: string
  deviceId: string
  /** Address of its picture. */
  deviceIcon?: string
  color?: string
  version?: string
  activeTime?: string
  warrantyTime?: string
  extensionTime?: string
}

/** What earbuds with an older firmware are told to take. */
const NEWEST_FIRMWARE = '1.2.0'

/** The translator devices that users have bound to their accounts, and the firmware of their earbuds. */
export function registerDevices({ business, store }: Endpoints) {
  const kept = store.keep<Record<string, TranslatorDevice[]>>('devices', () => ({}))
  const of = (owner: string) => kept.value[owner] ?? []

  function find(owner: string, deviceId: string) {
    const device = of(owner).find(device => device.deviceId === deviceId)
    if (!device) throw new Refusal('020101', 'This device is not bound to the account')
    return device
  }

  function bind(owner: string, devices: TranslatorDevice[]) {
    kept.value[owner] = devices
    kept.save()
  }

  business('/business/v1/user/queryTransDeviceList', ({ owner }) =>
    ok(of(owner).map(({ deviceId, productName }) => ({ deviceId, productName }))),
  )
  business('/business/v1/user/queryTransDeviceDetail', ({ owner, fields, language }) => {
    const device = find(owner, filledText(fields, 'deviceId'))
    const notExtended = language === 'zh_CN' ? '未延保' : 'Extended Warranty Unactivated'
    return ok({ extensionTime: notExtended, ...device })
  })
  business('/business/v1/user/unbindTransDevice', ({ owner, fields }) => {
    const unbound = find(owner, filledText(fields, 'deviceId'))
    bind(
      owner,
      of(owner).filter(device => device !== unbound),
    )
    return ok()
  })
  business('/business/v1/hardware/checkFirmwareVersion', ({ fields }) => {
    filledText(fields, 'deviceId')
    const version = filledText(fields, 'currentVer')
    const isOlder = version.localeCompare(NEWEST_FIRMWARE, 'en', { numeric: true }) < 0
    return ok({ needUpdate: isOlder })
  })

  return {
    /** Whether the user has ever had any. */
    hasKnown: (owner: string) => owner in kept.value,
    bind,
  }
}
