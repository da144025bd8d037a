/** The header of every frame that a route sends. */
import { type FrameKind, requestBase } from '@/common/speech-cloud-frame'
import {
  type AiSimulProtocolConfig,
  type AiSimulRouteConfig,
  isEnglishChinesePair,
} from './protocol'

/** What a connection knows of itself. */
interface ConnectionNames {
  /**
   * Empty in the first frame of a connection; later frames repeat what the service has answered.
   */
  session: string
  cid: string
  traceId: string
  /**
   * Empty until the service has named a record. A further connection sends the known ID.
   */
  recordId: string
}

/**
 * One setting for both directions: the sound sent and the speech received.
 */
const codec = { format: 'opus-wb', bit: 16, rate: 16000, channels: 1, framesize: 40 }

/**
 * Every frame carries the full configuration, not only the first. Frames differ in `type`, `l` and
 * `lastsession`, apart from the names and the timestamp.
 */
export function buildMeta(
  protocol: AiSimulProtocolConfig,
  route: AiSimulRouteConfig,
  { session, cid, traceId, recordId }: ConnectionNames,
  { type, lastFrame = false, lastSession = false }: FrameKind,
) {
  // The later spreads win, so `session` here is that of the login, not the connection's, which
  // goes into `s`.
  const auth = { ...protocol, ...route.login, version: protocol.pver, traceid: traceId }
  return {
    type,
    s: session,
    cid,
    l: lastFrame,
    c: {
      base: { ...requestBase(auth, 'PC', protocol.deviceId), devicetype: 0 },
      param: {
        source: [route.sourceLang],
        target: route.targetLang,
        voicename: route.roleReplicationEnabled ? '' : route.voiceName,
        speed: route.speed,
        vadtime: 2000,
        timestamp: `${Date.now()}`,
        translator: [route.domainCode],
        pgsflag: true,
        autotts: 'true',
        autodirection: false,
        retdirectpgs: true,
        reqcodec: codec,
        rescodec: codec,
        hotwordIds: [],
        savetransrecord: true,
        recordid: recordId,
        recordtitle: route.recordTitle,
        lastsession: lastSession,
        livereqparam: { liveid: '', pause: false },
        rightparam: { version: '1' },
        llmtransparam: { llmtrans: isEnglishChinesePair(route.sourceLang, route.targetLang) },
        extparam: { respectTrans: 'false', smartTTS: 'true' },
        roleseparate: false,
        scene: 3,
        assistant: route.assistant,
        twinrecordid: route.twinRecordId,
        timbrecloningid: '',
        timbrecloningids: [],
        rolerep: route.roleReplicationEnabled,
        senst_return_error: true,
      },
    },
  }
}

/**
 * A list of what may be logged, so a new parameter stays out until it is named here. The login,
 * the record ID and the title are not in it. `as const` lets the names be checked as keys of
 * `param`.
 */
const logged = [
  'source',
  'target',
  'voicename',
  'speed',
  'translator',
  'reqcodec',
  'rescodec',
  'llmtransparam',
  'assistant',
  'timbrecloningid',
  'timbrecloningids',
  'rolerep',
] as const

/** What the log keeps of a connection's first request. */
export const configOf = ({ c: { param } }: ReturnType<typeof buildMeta>) =>
  Object.fromEntries(logged.map(name => [name, param[name]]))
