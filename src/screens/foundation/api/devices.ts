import { type ApiReply, request } from '../request'

/** One of the account's translator devices. */
export interface TransDeviceSummary {
  deviceId: string
  productName: string
  [more: string]: unknown
}

export const fetchDeviceList = (data: object = {}) =>
  request<ApiReply<TransDeviceSummary[] | null>>({
    url: '/business/v1/user/queryTransDeviceList',
    method: 'post',
    data,
  })
