import { getAccountAPI } from '../account'

interface DeviceSession {
  current?: boolean
  modelid?: string
  deviceid?: string
}

/** One desktop session for each account: signs the others out and gives their number. */
export async function offlineOtherPCDevices(userid: string, session: string) {
  const api = getAccountAPI()
  const { data } = await api.request<DeviceSession[] | null>('/session/query/devList', {
    userid,
    session,
  })
  const others = (data ?? []).filter(({ current, modelid }) => current !== true && modelid === 'pc')
  await Promise.all(
    others.map(({ deviceid }) => api.request('/session/offline', { session, deviceid })),
  )
  return others.length
}
