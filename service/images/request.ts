import type { Accounts } from '../accounts/accounts'
import { boolean, choice, type Fields, filledText, record, text, texts } from '../fields'
import { speechCloudClient } from '../keys'
import { INVALID, Refusal } from '../reply'
import { isLanguage } from '../speech-cloud/catalogue'
import { matching, UNSUPPORTED } from '../speech-cloud/envelope'
import { checkShellClient } from '../speech-cloud/shell-client'

const SYSTEMS = ['Windows', 'macOS', 'Linux']

/** Refuses whatever the speech cloud would not understand, and users who are not signed in. */
export function readRequest(header: Fields, accounts: Accounts) {
  filledText(header, 'cid')
  choice(header, 's', [''])
  const c = record(header, 'c')
  const base = record(c, 'base')
  checkShellClient(base, '1.0.0', accounts)
  choice(record(base, 'endpoint'), 'sysid', SYSTEMS)
  for (const name of ['df', 'mac', 'nettype']) choice(base, name, [''])

  const param = record(c, 'param')
  choice(param, 'token', [speechCloudClient.accesskey])
  matching(param, 'timestamp', /^\d{13}$/)
  for (const name of ['reqcodec', 'rescodec']) choice(record(param, name), 'format', ['jpg'])
  for (const name of ['isdetail', 'mock', 'savetransrecord']) boolean(param, name)
  record(param, 'llmparam')
  const [source = '', ...others] = texts(param, 'source')
  if (others.length > 0) throw new Refusal(INVALID, 'source must hold one language')
  const target = text(param, 'target')
  for (const code of [source, target]) {
    if (code !== 'lang-Auto' && !isLanguage(code))
      throw new Refusal(UNSUPPORTED, `"${code}" is not translated`)
  }
  return { source, target }
}
