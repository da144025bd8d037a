import { boolean, choice, expect, type Fields, list, number, record, text } from '../fields'
import { INVALID, Refusal } from '../reply'
import { matching, traceId } from '../speech-cloud/envelope'
import { checkHeadsetClient, type Logins, languagePair } from '../speech-cloud/shell-client'

export interface RouteFrame {
  type: 'data' | 'close'
  /** The last sound of this connection. */
  isLast: boolean
  userid: string
  source: string
  target: string
  voice: string
  speed: number
  /** Empty until the service has named the record. */
  recordId: string
  /** Ties the records of both sides together. */
  twinRecordId: string
  title: string
  /** The other party speaks here, not the user. */
  isOtherParty: boolean
  /** Nothing will follow in this record. */
  endsRecord: boolean
  sound: Buffer
}

const FRAME_BYTES = 40
const PACKET_BYTES = 8 * FRAME_BYTES
const twinId = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/

const codec = { format: 'opus-wb', bit: 16, rate: 16_000, channels: 1, framesize: FRAME_BYTES }
const fixed = { vadtime: 2000, autotts: 'true', scene: 3, timbrecloningid: '' }
const flags = {
  pgsflag: true,
  autodirection: false,
  retdirectpgs: true,
  savetransrecord: true,
  roleseparate: false,
  senst_return_error: true,
}

/** Refuses whatever the speech cloud would not understand, and users who are not signed in. */
export function readRouteFrame(header: Fields, sound: Buffer, logins: Logins): RouteFrame {
  matching(header, 'cid', traceId)
  const type = choice(header, 'type', ['data', 'close'])
  text(header, 's')
  const c = record(header, 'c')
  const base = record(c, 'base')
  number(base, 'devicetype')
  const userid = checkHeadsetClient(base, logins)
  const param = record(c, 'param')
  checkParam(param)
  if (sound.length > 0 && (type === 'close' || sound.length !== PACKET_BYTES))
    throw new Refusal(INVALID, `${sound.length} bytes of sound in a frame`)

  return {
    type,
    isLast: boolean(header, 'l'),
    userid,
    ...languagePair(param),
    voice: text(param, 'voicename'),
    speed: number(param, 'speed'),
    recordId: text(param, 'recordid'),
    twinRecordId: matching(param, 'twinrecordid', twinId),
    title: matching(param, 'recordtitle', /^\d{4}年\d\d月\d\d日 \S+$/),
    isOtherParty: boolean(param, 'assistant'),
    endsRecord: boolean(param, 'lastsession'),
    sound,
  }
}

function checkParam(param: Fields) {
  matching(param, 'timestamp', /^\d{13}$/)
  boolean(param, 'rolerep')
  for (const name of ['translator', 'hotwordIds', 'timbrecloningids']) list(param, name)
  for (const name of ['livereqparam', 'rightparam', 'llmtransparam', 'extparam'])
    record(param, name)
  expect(param, { ...fixed, ...flags })
  expect(record(param, 'reqcodec'), codec)
  expect(record(param, 'rescodec'), codec)
}
