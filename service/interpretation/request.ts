import {
  boolean,
  choice,
  expect,
  type Fields,
  filledText,
  list,
  number,
  record,
  text,
} from '../fields'
import { speechCloudClient } from '../keys'
import { INVALID, Refusal } from '../reply'
import { matching } from '../speech-cloud/envelope'
import { checkShellClient, type Logins, languagePair } from '../speech-cloud/shell-client'

export interface InterpretationFrame {
  type: 'data' | 'close'
  /** The last sound of this connection. */
  isLast: boolean
  userid: string
  source: string
  target: string
  /** Empty until the service has named the record. */
  recordId: string
  title: string
  /** Nothing will follow in this record. */
  endsRecord: boolean
  pcm: Buffer
}

const codec = { format: 'raw', bit: 16, rate: 16_000, channels: 1, framesize: 1280 }

/** Refuses whatever the speech cloud would not understand, and users who are not signed in. */
export function readFrame(header: Fields, pcm: Buffer, logins: Logins): InterpretationFrame {
  filledText(header, 'cid')
  const type = choice(header, 'type', ['data', 'close'])
  const isLast = boolean(header, 'l')
  choice(header, 's', [''])
  const c = record(header, 'c')
  const base = record(c, 'base')
  number(base, 'devicetype')
  choice(base, 'accesskey', [speechCloudClient.accesskey])
  const userid = checkShellClient(base, '1644', logins)
  const param = record(c, 'param')
  checkParam(param)
  if (type === 'close' && pcm.length > 0) throw new Refusal(INVALID, 'A closing frame has no sound')
  if (pcm.length % 2 !== 0) throw new Refusal(INVALID, 'Half a sample')

  return {
    type,
    isLast,
    userid,
    ...languagePair(param),
    recordId: text(param, 'recordid'),
    title: filledText(param, 'recordtitle'),
    endsRecord: boolean(param, 'lastsession'),
    pcm,
  }
}

function checkParam(param: Fields) {
  choice(param, 'token', [speechCloudClient.accesskey])
  choice(param, 'autotts', ['false', 'true'])
  matching(param, 'timestamp', /^\d{13}$/)
  for (const name of [
    'pgsflag',
    'autodirection',
    'retdirectpgs',
    'savetransrecord',
    'roleseparate',
  ])
    boolean(param, name)
  for (const name of ['translator', 'hotwordIds']) list(param, name)
  for (const name of ['livereqparam', 'llmtransparam', 'extparam']) record(param, name)
  expect(record(param, 'reqcodec'), codec)
}
