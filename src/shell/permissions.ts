import { session } from 'electron'
import { isOwnPage } from './pages'

/** What the application's pages use. Sound and screens are recorded by the shell. */
const used = new Set([
  'clipboard-sanitized-write',
  'fullscreen',
  // The service may stand inside a company's network, or on this computer.
  'local-network',
  'local-network-access',
  'loopback-network',
])

/** Without these, every page would be granted whatever it asks for. */
export function limitPermissions() {
  const { defaultSession } = session
  defaultSession.setPermissionCheckHandler(
    (_, permission, origin) => isOwnPage(`${origin.replace(/\/$/, '')}/`) && used.has(permission),
  )
  defaultSession.setPermissionRequestHandler((_, permission, answer, { requestingUrl }) =>
    answer(isOwnPage(requestingUrl) && used.has(permission)),
  )
}
