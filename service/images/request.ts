import type { Accounts } from '../accounts/accounts'
import { boolean, choice, type Fields, filledText, record } from '../fields'
import { speechCloudClient } from '../keys'
import { isLanguage } from '../speech-cloud/catalogue'
import { matching } from '../speech-cloud/envelope'
import { checkShellClient, languagePair } from '../speech-cloud/shell-client'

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
  return languagePair(param, code => code === 'lang-Auto' || isLanguage(code))
}
