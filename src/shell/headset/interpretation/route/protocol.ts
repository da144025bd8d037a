/** What the interpretation service is told about the application, the headset and a route. */
import { requiredEnv } from '@/common/build-env'
import { aiPlatformConfig, socketAddress } from '@/common/speech-cloud-config'
import type { AiSimulSide } from '../../../bridge/contract'
import type { Session } from '../session'

export const SIDES = ['local', 'remote'] as const

/** Common to both routes of a session. */
export interface AiSimulProtocolConfig {
  endpoint: string
  appid: string
  bizid: string
  modelid: string
  pver: string
  accesskey: string
  /** Serial number of the headset's charging case. */
  deviceId: string
}

/** One direction of a session: the user's words for the other party, or the other way round. */
export interface AiSimulRouteConfig {
  side: AiSimulSide
  sourceLang: string
  targetLang: string
  assistant: boolean
  voiceName: string
  speed: number
  domainCode: string
  /** Translations are spoken in their speaker's own voice. */
  roleReplicationEnabled: boolean
  /** Ties the records of both routes together. */
  twinRecordId: string
  recordTitle: string
  login: { uid: string; session: string }
  /** Absent until the service has named the record; every further connection continues it. */
  recordId?: string
}

/** The service's codes for the domains that a session can be about. */
export const DOMAIN_PROTOCOL_MAP: ReadonlyMap<string, string> = new Map([
  ['general', 'com'],
  ['medical', 'yiliao'],
  ['finance', 'jinrong'],
  ['computer', 'jisuanji'],
  ['sports', 'tiyu'],
  ['legal', 'falv'],
  ['energy', 'nengyuan'],
  ['foreignTrade', 'waimao'],
  ['electricPower', 'dianli'],
  ['informationTechnology', 'xinxi'],
  ['chemicalEngineering', 'huaxue'],
  ['materialsScience', 'cailiao'],
  ['manufacturing', 'zhizao'],
  ['automotive', 'qiche'],
  ['shipbuilding', 'chuanbo'],
  ['roadEngineering', 'daolu'],
  ['artsMedia', 'wenyi'],
  ['education', 'jiaoyu'],
])

/** Raises an error that names the first missing setting. */
export function getAiSimulProtocolConfig(caseSerialNumber: string): AiSimulProtocolConfig {
  return {
    endpoint: socketAddress('NEW_WS_BASE_URL', '/earphoneisttrans/trans'),
    appid: requiredEnv('AI_PLATFORM_APPID'),
    bizid: requiredEnv('AI_PLATFORM_BIZID'),
    modelid: requiredEnv('DESKTOP_AI_PLATFORM_HEADPHONE_MODELID'),
    pver: requiredEnv('AI_PLATFORM_VER'),
    accesskey: requiredEnv('AI_PLATFORM_ACCESSKEY'),
    deviceId: caseSerialNumber,
  }
}

/** The local route speaks the user's language, the remote one the other party's. */
export function routesOf(session: Session): Record<AiSimulSide, AiSimulRouteConfig> {
  const { options, recordIds, twinRecordId, recordTitle } = session
  const { sourceLang, targetLang, domain, login, voice } = options
  const common = {
    domainCode: DOMAIN_PROTOCOL_MAP.get(domain)!,
    roleReplicationEnabled: voice.roleReplicationEnabled,
    twinRecordId,
    recordTitle,
    login,
  }
  return {
    local: {
      ...common,
      ...voice.sourceLanguage,
      side: 'local',
      assistant: false,
      sourceLang: targetLang,
      targetLang: sourceLang,
      recordId: recordIds.local,
    },
    remote: {
      ...common,
      ...voice.targetLanguage,
      side: 'remote',
      assistant: true,
      sourceLang,
      targetLang,
      recordId: recordIds.remote,
    },
  }
}

export const getGreetingTtsEndpoint = () => aiPlatformConfig.tts

/** The service has a large model for this pair alone. */
export const isEnglishChinesePair = (sourceLang: string, targetLang: string) =>
  ['en-US cmn-Hans-CN', 'cmn-Hans-CN en-US'].includes(`${sourceLang} ${targetLang}`)
