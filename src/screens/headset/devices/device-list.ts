import { ref, shallowRef, watch } from 'vue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { fetchDeviceList } from '../../foundation/api/devices'
import { useLatestOnly } from '../../foundation/latest-only'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { fetchDeviceDetail, type TransDeviceDetail } from './api'

/** The translators that are bound to the account. */
export function useDeviceList() {
  const { globalLocaleMsg, i18Local } = useI18nMessageGlobal()
  const loads = useLatestOnly()
  const pageState = ref<'loading' | 'loaded' | 'error'>('loading')
  const devices = shallowRef<TransDeviceDetail[]>([])

  async function loadDeviceList() {
    const turn = loads.begin()
    pageState.value = 'loading'
    devices.value = []
    try {
      const listed = dataOf(await fetchDeviceList()) ?? []
      const details = await getAllDeviceDetails(listed.map(({ deviceId }) => deviceId))
      if (!turn.isLatest) return
      devices.value = details
      pageState.value = 'loaded'
    } catch (error) {
      if (!turn.isLatest) return
      console.error('获取设备列表失败:', error)
      pageState.value = 'error'
    }
  }

  /** Devices about which the service tells nothing are left out. */
  async function getAllDeviceDetails(deviceIds: string[]) {
    const replies = await Promise.all(deviceIds.map(fetchDeviceDetail))
    return replies.flatMap(({ code, data }) => (code === SUCCESS && data ? [named(data)] : []))
  }

  /** The A5 is sold as an A4. */
  function named(device: TransDeviceDetail) {
    const name = (number: number) => globalLocaleMsg(`userCenter.deviceManage.product${number}Name`)
    return device.productName === name(5) ? { ...device, productName: name(4) } : device
  }

  // The service words some of the details in the language of the page.
  watch(i18Local, loadDeviceList)

  return { pageState, devices, loadDeviceList }
}
