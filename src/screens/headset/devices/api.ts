import { type ApiReply, dataOf, request } from '../../foundation/request'

/** A translator that is bound to the account; any text may be missing. */
export interface TransDeviceDetail {
  productName?: string
  deviceId?: string
  /** Address of its picture. */
  deviceIcon?: string
  color?: string
  version?: string
  /** Date and time with a blank between. */
  activeTime?: string
  warrantyTime?: string
  extensionTime?: string
}

export interface FirmwareUpdateInfo {
  needUpdate?: boolean
}

const post = <Data>(path: string, data: object) =>
  request<ApiReply<Data>>({ url: `/business/v1/${path}`, method: 'post', data })

export const fetchDeviceDetail = (deviceId: string) =>
  post<TransDeviceDetail | null>('user/queryTransDeviceDetail', { deviceId })

export const unbindDevice = async (deviceId: string) =>
  dataOf(await post('user/unbindTransDevice', { deviceId }))

export const checkHardWareFirmwareVersion = async (deviceId: string, currentVer: string) =>
  dataOf(
    await post<FirmwareUpdateInfo | null>('hardware/checkFirmwareVersion', {
      deviceId,
      currentVer,
    }),
  )
