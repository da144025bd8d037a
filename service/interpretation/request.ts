import { boolean, choice, type Fields, filledText, list, number, record, text } from '../fields'
import { speechCloudClient } from '../keys'
import { INVALID, Refusal } from '../reply'
import { checkShellClient, interpretedPair, type Logins } from '../speech-cloud/shell-client'

export interface InterpretationFrame {
  cid: string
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
    cid: filledText(header, 'cid'),
    type,
    isLast,
    userid,
    ...interpretedPair(param),
    recordId: text(param, 'recordid'),
    title: filledText(param, 'recordtitle'),
    endsRecord: boolean(param, 'lastsession'),
    pcm,
  }
}

function checkParam(param: Fields) {
  choice(param, 'token', [speechCloudClient.accesskey])
  choice(param, 'autotts', ['false', 'true'])
  if (!/^\d{13}$/.test(text(param, 'timestamp'))) throw new Refusal(INVALID, 'timestamp?')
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
  const reqcodec = record(param, 'reqcodec')
  for (const [name, value] of Object.entries(codec)) {
    if (reqcodec[name] !== value) throw new Refusal(INVALID, `reqcodec.${name} must be ${value}`)
  }
}
