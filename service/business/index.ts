/*
 * Registers the groups of business endpoints on one shared `service`. What the version check and
 * the user feedback return is joined into one object, through which tests reach `userFeedback()`.
 */
import type { Endpoints } from '../endpoints'
import { registerConfiguration } from './configuration'
import { registerEnterprise } from './enterprise'
import { registerGreetings } from './greetings'
import { registerLoginTokens } from './login-tokens'
import { registerReports } from './reports'
import { registerUserFeedback } from './user-feedback'
import { registerVersionCheck } from './version-check'

/** The business API, apart from what the translation platform and the record library answer. */
export function business(service: Endpoints) {
  registerConfiguration(service)
  registerEnterprise(service)
  registerGreetings(service)
  registerLoginTokens(service)
  registerReports(service)
  return { ...registerVersionCheck(service), userFeedback: registerUserFeedback(service) }
}
