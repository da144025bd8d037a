import { type ApiReply, dataOf, RefusalError, request } from '../foundation/request'

type Setting = { key: string; value: string }

const post = async <Data>(path: string, data: object) =>
  dataOf(await request<ApiReply<Data>>({ url: `/business/v1/${path}`, method: 'post', data }))

/** Answers the address of the current languages, if the service names one. */
export async function checkAiSimulLangConfig() {
  const reply = await request<ApiReply<{ dialogSimul?: { url?: string } } | null>>({
    url: '/business/v1/checkTransConfig',
    method: 'post',
    data: { sceneList: ['earphoneCallSimul'], product: 'app' },
    forEveryone: true,
  })
  return dataOf(reply)?.dialogSimul?.url
}

/** Answers the words by which a call begins in this language, if there are any. */
export async function queryAiSimulGreeting(langCode: string) {
  const data = await post<{ callTranslation?: Record<string, { text?: unknown } | null> } | null>(
    'querySettingText',
    { settingKey: 'callTranslation', langCode },
  )
  const text = data?.callTranslation?.[langCode]?.text
  return typeof text === 'string' ? text.trim() || undefined : undefined
}

/** Answers how many milliseconds a session may translate; undefined when that is unknown. */
export async function queryAiSimulTimeLimit() {
  const data = await post<{ transTimeLimit?: { earphone_simul?: number | string } } | null>(
    'queryConfig',
    { settingKey: 'transTimeLimit' },
  ).catch(error => {
    // A service that refuses to tell offers no sessions.
    if (error instanceof RefusalError) return undefined
    throw error
  })
  const limit = Number(data?.transTimeLimit?.earphone_simul) * 1000
  return Number.isFinite(limit) && limit > 0 ? limit : undefined
}

const VOICE_SWITCH = 'realtimeVoiceSwitch'

export async function queryAiSimulRealtimeVoiceSwitch() {
  const settings = await post<Setting[] | null>('user/querySettings', {
    settingKeys: [VOICE_SWITCH],
  })
  return settings?.find(({ key }) => key === VOICE_SWITCH)?.value === 'true'
}

export const updateAiSimulRealtimeVoiceSwitch = (enabled: boolean) =>
  post('user/updateSettings', { settings: [{ key: VOICE_SWITCH, value: `${enabled}` }] })
