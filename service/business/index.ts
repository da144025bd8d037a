import type { Endpoints } from '../endpoints'
import { registerEnterprise } from './enterprise'
import { registerLoginTokens } from './login-tokens'
import { registerReports } from './reports'
import { registerUserFeedback } from './user-feedback'
import { registerVersionCheck } from './version-check'

/** The business API, apart from what the translation platform and the record library answer. */
export function business(service: Endpoints) {
  registerEnterprise(service)
  registerLoginTokens(service)
  registerReports(service)
  return { ...registerVersionCheck(service), userFeedback: registerUserFeedback(service) }
}
