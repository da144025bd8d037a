/*
 * Keeps a record of the installation's origin in `localStorage` and sends it along when a new user
 * registers. The main window writes the record at its start and `trackNewUser` reads it back
 * later, so a registration before that write reports whatever was stored earlier, or no origin.
 * The reports to the service are started without being awaited, and `report` turns their failures
 * into a line in the console.
 */
import { buildEnv } from '@/common/build-env'
import { desktopBridge } from './bridge'
import { type ApiReply, dataOf, request } from './request'
import { storageKeys } from './storage-keys'

/** Where this installation and its user came from. */
interface ConvertChannel {
  downloadFrom?: string
  channel?: string
  clickId?: string
}

const DEFAULT_CHANNEL = 'QZFY0001'
const REGISTRATION_CONVERSION = 25

export const behaviorReport = (data: object) =>
  request({ url: '/business/v1/behavior/report', method: 'post', data, quiet: true })

export const baiduConversion = (data: { newType: number; logIdUrl?: string }) =>
  request({
    url: '/business/v1/webChannel/baidu/conversion',
    method: 'post',
    data,
    quiet: true,
  })

/** Writes the channel record anew at every start of the main window. */
export async function initConvertChannelDesktop() {
  // `channel` and `clickId` are emptied along with each write, so a registration that reads this
  // record counts as not attributed.
  const record = { downloadFrom: await installationChannel(), channel: '', clickId: '' }
  localStorage.setItem(storageKeys.convertChannel, JSON.stringify(record))
}

async function installationChannel() {
  try {
    // `||` rather than `??`, so that an empty code also becomes the default, as does a missing
    // bridge.
    return (await desktopBridge?.app.getChannelCode())?.code || DEFAULT_CHANNEL
  } catch (error) {
    console.warn('[conversion-track] read channel code failed:', error)
    return DEFAULT_CHANNEL
  }
}

function readConvertChannel(): ConvertChannel {
  // A missing record reads as '{}', and JSON that holds null or a bare value gives an empty record
  // too. Malformed JSON throws from here.
  const record: unknown = JSON.parse(localStorage.getItem(storageKeys.convertChannel) ?? '{}')
  return record && typeof record === 'object' ? record : {}
}

/** Reports a registration. Nothing here reaches the user or holds up the sign-in. */
export function trackNewUser(userId: string) {
  // The record is read inside the function handed to `report`, so a malformed one is logged there
  // instead of throwing into the sign-in.
  void report(() => behaviorReport(registration(userId, readConvertChannel())))
  if (new URLSearchParams(location.search).get('bd_vid')) {
    void report(() =>
      baiduConversion({
        newType: REGISTRATION_CONVERSION,
        logIdUrl: readConvertChannel().clickId,
      }),
    )
  }
  const { uetq } = globalThis as { uetq?: unknown[] }
  uetq?.push('event', 'signup', { revenue_value: 0, currency: 'CNY' })
}

async function report(send: () => Promise<ApiReply>) {
  try {
    dataOf(await send())
  } catch (error) {
    console.error('上报用户注册行为失败', error)
  }
}

function registration(userId: string, { downloadFrom, channel, clickId }: ConvertChannel) {
  // A channel 'x' with click id '7' adds the mode 'attribution', `channel: 'x'` and `extra: {
  // clickId: '7' }`; an empty channel or 'baidu' adds none of them.
  const isAttributed = Boolean(channel) && channel !== 'baidu'
  return {
    userId,
    deviceId: '',
    bizId: `app_${buildEnv.AI_PLATFORM_APPID}`,
    platform: 'Web',
    behavior: 'register',
    ip: '',
    modes: isAttributed ? ['saas', 'board', 'attribution'] : ['saas', 'board'],
    downloadFrom,
    ...(isAttributed && { channel, extra: { clickId } }),
  }
}
