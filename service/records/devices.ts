import type { Endpoints } from '../endpoints'
import { ok } from '../reply'

export interface TranslatorDevice {
  productName: string
  deviceId: string
}

/** The translator devices that users have bound to their accounts. */
export function registerDevices({ business, store }: Endpoints) {
  const kept = store.keep<Record<string, TranslatorDevice[]>>('devices', () => ({}))
  const of = (owner: string) => kept.value[owner] ?? []

  business('/business/v1/user/queryTransDeviceList', ({ owner }) => ok(of(owner)))

  return {
    /** Whether the user has ever had any. */
    hasKnown: (owner: string) => owner in kept.value,
    bind(owner: string, devices: TranslatorDevice[]) {
      kept.value[owner] = devices
      kept.save()
    },
  }
}
