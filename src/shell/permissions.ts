import { app, session } from 'electron'
import { isOwnPage } from './pages'

/** What the application's pages use. Sound and screens are recorded by the shell. */
const used = new Set(['clipboard-sanitized-write', 'fullscreen'])

/** The local service of a development run. */
const local = new Set(['local-network', 'local-network-access', 'loopback-network'])

const mayUse = (permission: string) =>
  used.has(permission) || (!app.isPackaged && local.has(permission))

/** Without these, every page would be granted whatever it asks for. */
export function limitPermissions() {
  const { defaultSession } = session
  defaultSession.setPermissionCheckHandler(
    (_, permission, origin) => isOwnPage(`${origin.replace(/\/$/, '')}/`) && mayUse(permission),
  )
  defaultSession.setPermissionRequestHandler((_, permission, answer, { requestingUrl }) =>
    answer(isOwnPage(requestingUrl) && mayUse(permission)),
  )
}
